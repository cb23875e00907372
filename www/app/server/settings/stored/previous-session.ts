import { build } from '../../../core/build.ts';
import { keepLocally } from '../../../core/local-store.ts';
import { fromJson } from '../../../core/utils/records.ts';

/** The user to whom the login page offers to sign in again. */
interface PreviousSession {
  hostname?: string;
  username?: string;
  /** Whether the user has been authenticated: the client only restarts. */
  authenticated?: boolean;
}

const KEY = 'prevSession';

export function hasPreviousSession(): boolean {
  return Boolean(localStorage.getItem(KEY));
}

/** Whether a configuration of this run has led to another server. */
let serverChanged = false;

export function noteNewServer(): void {
  serverChanged = true;
}

/** Whether to keep the stored contacts, as they are still those of the account's server. */
export function keepCorpContactsTable(): boolean {
  return build.android && !serverChanged && hasPreviousSession();
}

export function previousSession(): PreviousSession | undefined {
  const text = localStorage.getItem(KEY);
  return text ? Object(fromJson(text)) : undefined;
}

export function storePreviousSession(session: PreviousSession): void {
  keepLocally(KEY, JSON.stringify(session));
}

export function markAuthenticated(): void {
  const previous = previousSession();
  if (previous) storePreviousSession({ ...previous, authenticated: true });
}
