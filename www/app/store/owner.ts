import { getPrimaryEmail, zamServer, zamUser } from '../server/settings/account.ts';
import { loginName } from '../server/settings/refused.ts';

/** Whose data the local database holds. */
export interface Owner {
  server: string;
  user: string;
  email: string;
}

/** The user of the stored account; null while there is none. */
export function currentOwner(): Owner | null {
  const owner = { server: zamServer(), user: zamUser(), email: getPrimaryEmail() };
  return owner.server && (owner.user || owner.email) ? owner : null;
}

/** A name or address that only one of the two has says nothing. */
export function isAnotherOwner(before: Owner, now: Owner): boolean {
  const differ = (a: string, b: string) => Boolean(a && b) && a.toLowerCase() !== b.toLowerCase();
  return (
    differ(before.server, now.server) ||
    differ(before.email, now.email) ||
    differ(loginName(before.user), loginName(now.user))
  );
}
