import { LOG } from '../../core/log.ts';
import { SERVICES } from '../../server/services/index.ts';
import { USER } from '../../server/user/index.ts';
import { getCLINumber } from '../dial/caller-line.ts';
import { findCtiCall } from '../model/call-list.ts';
import type { CallV2 } from '../model/call.ts';
import { TAG } from '../model/constants.ts';
import type { CtiSession } from '../model/cti-session.ts';

export type MaybeSession = CtiSession | null | undefined;
export type MaybeCall = CallV2 | null | undefined;

/** The values by which the server knows which leg a request is about. */
export type CtiRequestRef = readonly [
  sessionId: string,
  eventCallId: string,
  monitorId: string,
  device: string,
];

/** A session's reference. Undefined when its latest event lacks one of the values: then no request can be sent. */
export function referenceOf(session: MaybeSession): CtiRequestRef | undefined {
  if (!session?.sessionId) return undefined;
  const { EVENT_CALL_ID: callId, MONITOR_ID: monitorId, THIS_DEVICE_NUM: device } = session.latestEvent;
  return callId && monitorId && device ? [session.sessionId, callId, monitorId, device] : undefined;
}

export function callOf(session: MaybeSession, given?: MaybeCall): CallV2 | undefined {
  return given ?? findCtiCall(session?.sessionId);
}

/** Rejects a request before anything is sent. The log says why. */
export function refuse(
  operation: string,
  session: MaybeSession,
  why = 'no call or no request reference',
): Promise<never> {
  LOG.e(TAG, `${operation}(${session?.sessionId}) ${why}`);
  // oxlint-disable-next-line prefer-promise-reject-errors -- hosts know by the missing reason that nothing was sent
  return Promise.reject();
}

export function send(feature: string, reference: CtiRequestRef): Promise<unknown> {
  return SERVICES.modifyWebCall(feature, ...reference);
}

/** The number that the other side is to see. Only a VORLUND_7710 lets the user choose it. */
export function callerLine(): string {
  return USER.account.pbxType === 'VORLUND_7710' ? getCLINumber() : '';
}
