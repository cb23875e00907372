import { USER } from '../../server/user/index.ts';
import { tryMergeCalls } from '../merge/partner.ts';
import { CallV2 } from './call.ts';
import { CALL_DIRECTION } from './constants.ts';
import type { PspCall } from './psp-call.ts';

/** Tells developers whether two calls with these names and numbers would be taken for one. No list changes. */
export function testMergeCalls(
  pspLabel: string,
  pspNumber: string,
  ctiLabel: string,
  ctiNumber: string,
  isOutgoing: boolean,
): boolean {
  const servers = Object.assign(new CallV2(), {
    displayLabel: ctiLabel,
    displayNumber: ctiNumber,
    isUnknownCaller: !ctiLabel && !ctiNumber,
    direction: isOutgoing ? CALL_DIRECTION.OUTGOING : CALL_DIRECTION.INCOMING,
    debugDestination: USER.activeSipPhoneDest,
  });
  const pspCall = { displayLabel: pspLabel, displayNumber: pspNumber, isOutgoing } as PspCall;
  return Boolean(tryMergeCalls(null, servers, 'testMergeCalls', {}, pspCall));
}
