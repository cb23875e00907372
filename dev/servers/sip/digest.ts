import { createHash } from 'node:crypto';
import { softphoneOf } from '../company/account.ts';
import { findDesk } from '../company/company.ts';
import { domain, type Person } from '../company/people.ts';
import type { Link } from './link.ts';
import { header, userIn, type Message } from './message.ts';

const md5 = (...parts: unknown[]) => createHash('md5').update(parts.join(':')).digest('hex');

/**
 * The person and the number of the line that has sent the request. If the credentials are missing or wrong,
 * answers the request and gives undefined.
 */
export function authenticate(link: Link, request: Message): { person: Person; number: string } | undefined {
  const isRegister = request.method === 'REGISTER';
  const given = fieldsOf(header(request, isRegister ? 'Authorization' : 'Proxy-Authorization'));
  const realm = isRegister ? domain : `calls.${domain}`;
  if (given.nonce !== link.nonce) {
    const name = isRegister ? 'WWW-Authenticate' : 'Proxy-Authenticate';
    link.respond(request, isRegister ? 401 : 407, [
      [name, `Digest realm="${realm}", nonce="${link.nonce}", qop="auth,auth-int", algorithm=md5`],
      [name, `Bearer authz_server="https://sign-in.${domain}"`],
    ]);
    return undefined;
  }

  const { username: number = '', uri, nonce, nc, cnonce, qop, response } = given;
  const person = findDesk(link.company, number.slice(1));
  const line = person && softphoneOf(link.company, person, number);
  const proof = md5(
    md5(number, realm, line?.zrgSipPassword),
    nonce,
    nc,
    cnonce,
    qop,
    md5(request.method, uri),
  );
  const isOwn = line?.number === number && userIn(header(request, isRegister ? 'To' : 'From')) === number;
  if (person && isOwn && response === proof && uri === request.target) return { person, number };
  link.respond(request, 403);
  return undefined;
}

function fieldsOf(credentials: string): Partial<Record<string, string>> {
  const fields = [...credentials.matchAll(/(\w+)=(?:"([^"]*)"|([^\s,]+))/g)];
  return Object.fromEntries(fields.map(([, name, quoted, bare]) => [name, quoted ?? bare]));
}
