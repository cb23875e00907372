import { LOG } from '../../../core/log.ts';
import { CALLS } from '../../index.ts';
import type { CallV2 } from '../../model/call.ts';
import type { CtiSession } from '../../model/cti-session.ts';
import type { PspCall } from '../../model/psp-call.ts';
import { NO_CALL, TAG } from '../constants.ts';
import { ui } from '../state.ts';

/** The call that an action is about. Without one, it is the primary call. */
export type CallChoice = CallV2 | null | undefined;
/** The leg that an action is about. Without one, it is the call's first. */
export type SessionChoice = CtiSession | null | undefined;

export function selectCall(call: CallChoice, softphoneOnly = false): CallV2 | undefined {
  if (call) return call;
  const primary = ui.primary?.callV2;
  return softphoneOnly && !primary?.pspCall ? CALLS.currentPspCalls[0] : primary;
}

/** There is one microphone, whichever call is in front. */
export function softphoneCallFor(call: CallChoice): PspCall | undefined {
  return call?.pspCall ?? CALLS.currentPspCalls[0]?.pspCall ?? undefined;
}

/** The softphone's call where it carries the features out. An agent's calls always go through the server. */
export function softphoneRoad(call: CallV2): PspCall | null {
  return call.pspCall && !CALLS.shouldUseCtiICFeatures(call) ? call.pspCall : null;
}

export function noCall(action: string): Promise<never> {
  LOG.w(TAG, `${action}() there is no call to do it with`);
  return Promise.reject(NO_CALL);
}

/** Logs why an action isn't possible, and returns false. */
export function refuse(action: string, reason = 'there is no call to do it with'): false {
  LOG.e(TAG, `${action}() ${reason}`);
  return false;
}

/** Ignores the outcome of an action. Its request has told the user of a failure. */
export function unattended(action: Promise<unknown> | unknown): void {
  if (action instanceof Promise) action.catch(() => LOG.w(TAG, 'An action on a call has failed'));
}
