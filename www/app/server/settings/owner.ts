import { textIn } from '../../core/settings/lookup.ts';
import type { Section } from '../../core/settings/tree.ts';
import { isSameAddress } from '../../core/text/names.ts';
import { DATASTORE } from '../../store/datastore.ts';
import { urlAt } from '../http/server.ts';
import { user as known } from '../user/state.ts';
import { getPrimaryEmail, zamServer, zamUser } from './account.ts';

// Configurations, servers and people write names in any case. All comparisons of accounts belong here.

/** Whose an account is, as the names were written. */
export interface Owner {
  server: string;
  user: string;
  email: string;
  /** The server's id of the user, if it has told that in this run. */
  id?: string | undefined;
}

type Difference = 'server' | 'email' | 'user';

/** Whose account a configuration brings. */
export function ownerIn(account: Section | undefined): Owner {
  const [server, user, email] = ['server_ip', 'user_name', 'email'].map((name) => textIn(account, name));
  return { server: server!, user: user!, email: email! };
}

/** The user of the stored account; null while there is none. */
export function currentOwner(): Owner | null {
  const { contactID: id } = known.account;
  const owner = { server: zamServer(), user: zamUser(), email: getPrimaryEmail(), id };
  return owner.server && (owner.user || owner.email) ? owner : null;
}

/** The owner of the device's data. If the settings' file is lost, the local database still knows. */
export async function ownerOfData(): Promise<Owner | undefined> {
  const owner = await DATASTORE.owner().catch(() => undefined);
  return owner?.server && typeof owner.user === 'string' ? owner : undefined;
}

/** What tells the two accounts apart. A name or address that only one of them has is ignored. */
export function differenceOf(before: Owner, now: Owner): Difference | undefined {
  const same = { server: isSameServer, email: isSameAddress, user: isSameLogin };
  const differs = (name: Difference) => before[name] && now[name] && !same[name](before[name], now[name]);
  if (differs('server')) return 'server';
  // A user may sign in by several names, and each company on a server may have an "ann".
  if (before.id && before.id === now.id) return undefined;
  if (before.id && now.id && !isSameAddress(before.user, now.user)) return 'user';
  return (['email', 'user'] as const).find(differs);
}

export const isAnotherOwner = (before: Owner, now: Owner): boolean => differenceOf(before, now) !== undefined;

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
