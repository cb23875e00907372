import { textIn } from '../../core/settings/lookup.ts';
import type { Section } from '../../core/settings/tree.ts';
import { urlAt } from '../http/server.ts';
import { getPrimaryEmail, zamServer, zamUser } from './account.ts';

// Configurations, servers and people write the same names in any case. Whoever asks whose an account is asks here.

/** Whose an account is, as the names were written. */
export interface Owner {
  server: string;
  user: string;
  email: string;
}

/** Whose account a configuration brings. */
export function ownerIn(account: Section | undefined): Owner {
  const [server, user, email] = ['server_ip', 'user_name', 'email'].map((name) => textIn(account, name));
  return { server: server!, user: user!, email: email! };
}

/** The user of the stored account; null while there is none. */
export function currentOwner(): Owner | null {
  const owner = { server: zamServer(), user: zamUser(), email: getPrimaryEmail() };
  return owner.server && (owner.user || owner.email) ? owner : null;
}

/** What makes the two different accounts. A name or address that only one of them has decides nothing. */
export function differenceOf(before: Owner, now: Owner): keyof Owner | undefined {
  const same = { server: isSameServer, email: isSameName, user: isSameLogin };
  const names = ['server', 'email', 'user'] as const;
  return names.find((name) => before[name] && now[name] && !same[name](before[name], now[name]));
}

export const isAnotherOwner = (before: Owner, now: Owner): boolean => differenceOf(before, now) !== undefined;

export const isSameName = (a: string, b: string): boolean => a.toLowerCase() === b.toLowerCase();

export const isSameServer = (a: string, b: string): boolean => realHost(a) === realHost(b);

/** The host to which requests to a server go, whatever else its text names. */
export function realHost(server: string): string {
  const url = urlAt(server, '/');
  return URL.canParse(url) ? new URL(url).host : server;
}

const isSameLogin = (a: string, b: string) => loginName(a) === loginName(b);

/** The name without any domain part, in lower case. */
export function loginName(user: string): string {
  return user.split('@')[0]!.toLowerCase();
}
