import { LOG } from '../../core/log.ts';
import { zamServer, zamUser } from '../settings/account.ts';
import { held, user } from './state.ts';

/** The identity under which the user's presence and chats run. Worked out when it is first asked for. */
export function getUserLogin(): string | undefined {
  return held.login ?? updateUserLogin();
}

/** Works it out anew, from the best of what is known by now. */
export function updateUserLogin(): string | undefined {
  const [source, login] = findLogin();
  if (login !== held.login) {
    // Before the line: the log asks for the login when it hides a secret.
    held.login = login;
    LOG.d('USER', `The user's login comes from the ${source}`);
  }
  return login;
}

function findLogin(): [source: string, login: string | undefined] {
  if (user.contact?.login) return ['contact', user.contact.login];
  if (user.account.sipUserID) return ['account', user.account.sipUserID];
  const name = zamUser();
  if (name.includes('@')) return ['settings', name];
  const server = zamServer();
  return ['settings', name && server ? `${name}@${server}` : undefined];
}
