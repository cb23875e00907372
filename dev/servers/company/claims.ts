import { accountOf } from './account.ts';
import type { Company } from './company.ts';
import { notify } from './notify.ts';
import type { Person } from './people.ts';

// Of a person's devices one at a time may register their softphone's line.

export interface Claim {
  /** The device's id. */
  guid: string;
  /** When it was last known to be there, in ms since 1970. */
  seen: number;
}

/** In ms. A window that was closed releases nothing. */
const ABANDONED_AFTER = 30_000;

export function holderOf(company: Company, person: Person, destinationId: number): string | undefined {
  const claim = accountOf(company, person).claims.get(destinationId);
  const isHeld = claim && (company.phones.get(person)?.size || Date.now() - claim.seen < ABANDONED_AFTER);
  return isHeld ? claim.guid : undefined;
}

/** The person's line has been registered until now. */
export function touchClaims(company: Company, person: Person): void {
  for (const claim of accountOf(company, person).claims.values()) claim.seen = Date.now();
}

/** Gives the holder afterwards. "RECLAIM" only asks for that. */
export function requestClaim(
  company: Company,
  person: Person,
  { destinationId, guid, type }: { destinationId: number; guid: string; type: string },
): string | undefined {
  const { claims } = accountOf(company, person);
  const isHolder = holderOf(company, person, destinationId) === guid;
  if (type === 'START' || (type === 'FINISH' && isHolder))
    claims.set(destinationId, { guid, seen: Date.now() });
  if (type === 'START') notify(company, person, 2009, { message: { guid, type, destinationId } });
  if (type === 'RELEASE' && isHolder) claims.delete(destinationId);
  return holderOf(company, person, destinationId);
}
