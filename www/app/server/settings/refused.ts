import { sha256 } from '@noble/hashes/sha2.js';
import { bytesToHex, utf8ToBytes } from '@noble/hashes/utils.js';
import { build } from '../../core/build.ts';
import { msSince } from '../../core/utils/waiting.ts';

/** Which side refused the credential. Bit 0: HTTP, bit 1: web socket. */
export type Channel = 1 | 2 | 3;

/** A credential that the server has refused. */
export interface Refusal {
  /** The login name, without any domain part. */
  user: string;
  /** In ms since 1970. */
  invalidAt: number;
  type: Channel;
}

/** How long a refused credential stays unused, in ms. */
const REFUSAL_LASTS = 300_000;

const HASHED = 'sha256:';

/** The key of a credential: its hash, since logs and the file show a record's keys. */
export function refusalKey(credential: string): string {
  return HASHED + bytesToHex(sha256(utf8ToBytes(build.settings.logHashPrefix + credential)));
}

export function hasExpired(refusal: Refusal): boolean {
  return !(msSince(refusal?.invalidAt) <= REFUSAL_LASTS);
}

/**
 * Removes expired refusals, and hashes the credentials that earlier versions had as keys. Answers whether
 * anything changed.
 */
export function tidyRefusals(refusals: Record<string, Refusal>): boolean {
  let changed = false;
  for (const [key, refusal] of Object.entries(refusals)) {
    const expired = hasExpired(refusal);
    if (!expired && key.startsWith(HASHED)) continue;
    delete refusals[key];
    if (!expired) refusals[refusalKey(key)] = refusal;
    changed = true;
  }
  return changed;
}
