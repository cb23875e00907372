import { LOG } from '../../core/log.ts';
import { zamServer, zamUser } from '../settings/account.ts';
import { held, user } from './state.ts';

/** The identity under which the user's presence and chats run. Found out when it is first needed. */
export function getUserLogin(): string | undefined {
  return held.login ?? updateUserLogin();
}

/** Finds out the identity again, from the best source that is known by now. */
export function updateUserLogin(): string | undefined {
  const [source, login] = findLogin();
  if (login !== held.login) {
    // Set before the log line, as the log needs the login to hide secrets.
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
