import { LOG } from '../core/log.ts';
import { decodeBase64Unicode, encodeBase64 } from '../core/text/bytes.ts';

/** The value of an Authorization header. */
export function makeBasicAuth(user: string, password: string): string {
  LOG.d('UTILS', ` @@@ makeBasicAuth() user = ${LOG.getPwLogHash(user)}`);
  return `Basic ${encodeBase64(`${user && convertUPN(user)}:${password}`)}`;
}

export function unmakeBasicAuth(authorization: string): { user: string; password: string } {
  const credentials = authorization ? decodeBase64Unicode(authorization.slice('Basic '.length)) : '';
  const [user = '', ...password] = credentials.split(':');
  return { user, password: password.join(':') };
}

/** The user's principal name as servers accept it: without a third part, as in "anna@shop.com@tenant". */
export function convertUPN(user: string): string {
  const converted = user.split('@').slice(0, 2).join('@');
  LOG.e('Utils', `username = ${LOG.getPwLogHash(user)} convertedUsername = ${LOG.getPwLogHash(converted)}`);
  return converted;
}
