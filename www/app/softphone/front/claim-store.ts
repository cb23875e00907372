import { bytesToHex, randomBytes } from '@noble/hashes/utils.js';
import { build } from '../../core/build.ts';
import { kivo } from '../../core/kivo.ts';
import { LOG } from '../../core/log.ts';
import { isIpad } from '../../core/platform.ts';
import { md5Of } from '../../core/text/md5.ts';
import { SETTINGS } from '../../server/settings/index.ts';
import { DATASTORE, type PspData } from '../../store/datastore.ts';

// What a device keeps of its claim. A push may start iOS before the database is open: there it lies in the settings.

function platformDigit(): number {
  if (build.ios) return isIpad() ? 3 : 2;
  if (build.android) return 4;
  return build.browser ? 1 : 0;
}

export function makeClaimId(): string {
  const seed = `${kivo.app.deviceId}${Date.now()}${bytesToHex(randomBytes(16))}`;
  const digest = md5Of(seed);
  const groups = [
    [1, 9],
    [8, 12],
    [12, 16],
    [16, 20],
    [20, 32],
  ].map(([from, to]) => digest.slice(from, to));
  return platformDigit() + groups.join('-');
}

/** A database error is only logged: the softphone starts without the stored claim. */
async function stored<Result>(use: () => Promise<Result>): Promise<Result | undefined> {
  try {
    return await use();
  } catch (error) {
    LOG.w('PSP', `The stored claim is out of reach: ${error}`);
    return undefined;
  }
}

export async function readStoredClaim(): Promise<PspData> {
  if (build.ios) return { claim: SETTINGS.get('pspClaim'), bypassClaim: SETTINGS.get('pspBypassClaim') };
  return (await stored(() => DATASTORE.getPspData())) ?? {};
}

export function storeClaimResult(result: number): void {
  if (build.ios) SETTINGS.set('pspClaim', result);
  else void stored(() => DATASTORE.replacePspClaim(result));
}

/** 1: the softphone has started without asking the server. */
export function storeBypass(mark: 0 | 1): void {
  if (build.ios) SETTINGS.set('pspBypassClaim', mark);
  else void stored(() => DATASTORE.replacePspBypassClaim(mark));
}
