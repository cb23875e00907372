import type { Destination } from '../../server/user/numbers/destination-record.ts';
import { isHost } from '../links.ts';
import { fromJson } from '../../core/utils/records.ts';

/** Who is to be imported: as typed, as stored, or as a former client has left it. */
export interface ImportCredentials {
  /** The client service server. */
  host?: string;
  /** The name to log in by; often the user name, "@" and the host. */
  login?: string;
  username?: string;
  password?: string;
  /** The platform has found the credentials, so the user isn't asked to choose a number. */
  autoDeploy?: boolean;
  /** The former client's line, directly or through the border gateway. */
  sipUserName?: string;
  zrgSipUserName?: string;
  /** What the server knows of the user. */
  contactID?: string | undefined;
  destinations?: readonly Destination[];
}

/** Credentials by which a server can be asked. */
export type Login = ImportCredentials & Required<Pick<ImportCredentials, 'host' | 'login' | 'username'>>;

/** Completes login, name and host from each other. Undefined if one can't be found. */
export function completed(given: ImportCredentials): Login | undefined {
  const login = given.login || (given.host && given.username) || '';
  const at = login.lastIndexOf('@');
  const username = given.username || (at < 0 ? login : login.slice(0, at));
  const host = given.host || (at < 0 ? '' : login.slice(at + 1));
  return login && host && isHost(host) ? { ...given, host, login, username } : undefined;
}

/** The credentials of another user at the same place. */
export function renamed(credentials: Login, username: string): Login {
  if (!username || username === credentials.username) return credentials;
  const { login } = credentials;
  const at = login.indexOf('@');
  // A whole address brings its own domain.
  const domain = at < 0 || username.includes('@') ? '' : login.slice(at);
  return { ...credentials, username, login: username + domain };
}

/** What a company has prepared a device with; nothing when it is no JSON or names no server. */
export function readSimpleDeployment(text: string): ImportCredentials | undefined {
  const data: Record<string, unknown> = Object(fromJson(text));
  const textAt = (name: string) => (typeof data[name] === 'string' ? data[name] : '');
  const host = textAt('host');
  return host ? { host, username: textAt('username'), password: textAt('password') } : undefined;
}
