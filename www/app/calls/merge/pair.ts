import { USER } from '../../server/user/index.ts';
import type { CallV2 } from '../model/call.ts';
import { CALL_DIRECTION, CALL_STATE } from '../model/constants.ts';
import type { PspCall } from '../model/psp-call.ts';
import { normaliseMergeNumber } from './numbers.ts';

/** How long the softphone may still ring for a call that was answered on another phone, in ms. */
const LATE_RING = 10_000;

/** A call of the softphone's and one of the server's that may be the same. */
export interface Pair {
  readonly psp: PspCall;
  /** The softphone call's own record. One that has just come has none. */
  readonly record: CallV2 | null;
  readonly cti: CallV2;
  /** Their numbers, as they are compared. */
  readonly pspNumber: string;
  readonly ctiNumber: string;
}

/**
 * The two as a pair. Undefined if either is merged already, if the server's call has failed, or if they can't be one
 * call.
 */
export function pairOf(record: CallV2 | null, cti: CallV2, psp = record?.pspCall): Pair | undefined {
  if (!psp || record?.ctiCallId || cti.pspCall || cti.state === CALL_STATE.FAILED) return undefined;
  if (isCrossed(psp, cti) || runsElsewhere(psp, cti)) return undefined;
  const [pspNumber, ctiNumber] = [psp.displayNumber, cti.displayNumber].map(normaliseMergeNumber);
  return { psp, record, cti, pspNumber: pspNumber!, ctiNumber: ctiNumber! };
}

/** The user dials somebody who is calling them just then: two calls, however alike their numbers are. */
function isCrossed({ isOutgoing, callState }: PspCall, cti: CallV2): boolean {
  if (!isOutgoing || callState === CALL_STATE.ACTIVE || cti.state !== CALL_STATE.RINGING) return false;
  return cti.getSessions().every(({ direction }) => direction === CALL_DIRECTION.INCOMING);
}

/**
 * The softphone still rings or dials, while another phone has long been talking: two calls, perhaps with the same person.
 * One that moves to the softphone is on its line.
 */
function runsElsewhere({ callState }: PspCall, cti: CallV2): boolean {
  const phones = cti.getDestinations();
  const isTalking = cti.state === CALL_STATE.ACTIVE && Date.now() - cti.timeActive > LATE_RING;
  const isElsewhere = phones.length > 0 && !phones.some((phone) => phone === USER.activeSipPhoneDest);
  return callState !== CALL_STATE.ACTIVE && isTalking && isElsewhere;
}

/** Whether the server too has the call on the softphone's line. */
export function isOnLine({ cti }: Pair): boolean {
  return cti.getDestinations().some((destination) => destination === USER.activeSipPhoneDest);
}

export function isSameDirection({ psp, cti }: Pair): boolean {
  return psp.isOutgoing === (cti.direction === CALL_DIRECTION.OUTGOING);
}

/** Whether somebody talks on both, or on neither. */
export function isAnsweredAlike({ psp, cti }: Pair): boolean {
  return (psp.callState === CALL_STATE.ACTIVE) === (cti.state === CALL_STATE.ACTIVE);
}

/** Whether the two were reported at about the same time, in either order. */
export function isCloseInTime({ record, cti }: Pair, withinMs = 10_000): boolean {
  return Math.abs((record?.timeInit ?? Date.now()) - cti.timeInit) < withinMs;
}
