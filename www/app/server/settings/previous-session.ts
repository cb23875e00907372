/** Whom the login page offers to sign in again. */
export interface PreviousSession {
  hostname?: string;
  username?: string;
  /** The login needs no new proof: the client only restarts. */
  authenticated?: boolean;
}

const KEY = 'prevSession';

export function hasPreviousSession(): boolean {
  return Boolean(localStorage.getItem(KEY));
}

export function storePreviousSession(session: PreviousSession): void {
  localStorage.setItem(KEY, JSON.stringify(session));
}

export function markAuthenticated(): void {
  const text = localStorage.getItem(KEY);
  if (text) storePreviousSession({ ...parse(text), authenticated: true });
}

function parse(text: string): PreviousSession {
  try {
    return JSON.parse(text);
  } catch {
    return {};
  }
}
