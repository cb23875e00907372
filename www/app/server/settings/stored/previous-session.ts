import { build } from '../../../core/build.ts';
import { fromJson } from '../../../core/utils/records.ts';

/** Whom the login page offers to sign in again. */
interface PreviousSession {
  hostname?: string;
  username?: string;
  /** The login needs no new proof: the client only restarts. */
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

/** Whether the local contacts are still those of the server that the account is on. */
export function keepCorpContactsTable(): boolean {
  return build.android && !serverChanged && hasPreviousSession();
}

export function previousSession(): PreviousSession | undefined {
  const text = localStorage.getItem(KEY);
  return text ? Object(fromJson(text)) : undefined;
}

export function storePreviousSession(session: PreviousSession): void {
  localStorage.setItem(KEY, JSON.stringify(session));
}

export function markAuthenticated(): void {
  const previous = previousSession();
  if (previous) storePreviousSession({ ...previous, authenticated: true });
}

/** Forgets what the user had begun to write in chats. The chat library keeps it for the tab, by conversation only. */
export function forgetUnsentTexts(): void {
  sessionStorage.removeItem('wzComponentChatInputs');
}
