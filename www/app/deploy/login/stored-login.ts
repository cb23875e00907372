import { SETTINGS } from '../../server/settings/index.ts';
import { previousSession } from '../../server/settings/stored/previous-session.ts';
import { keepLocally } from '../../core/local-store.ts';
import { settings } from '../../core/settings/tree.ts';

// What the stored login may be used for. It stays in the settings after a logout and after a refusal.

/**
 * The key of the note that the server has refused the login. It isn't a setting, as a browser stores none before the
 * login.
 */
const REFUSED = 'loginRefused';

/** The server has refused the stored login, which is not used again until a login succeeds. */
export const noteRefusal = (): void => keepLocally(REFUSED, 'true');
export const forgetRefusal = (): void => localStorage.removeItem(REFUSED);

/**
 * Whether the stored login may be tried without asking the user: nobody has logged out, or a new target waits for its
 * first login.
 */
export function canLoginAlone(): boolean {
  if (settings.nextHost && settings.nextUser) return true;
  if (!SETTINGS.zamServer() || !SETTINGS.zamUser()) return false;
  const previous = previousSession();
  return !previous || previous.authenticated === true;
}

/** Whether the stored login may show what the device holds while the server can't be asked. */
export const mayStartOffline = (): boolean => canLoginAlone() && !localStorage.getItem(REFUSED);
