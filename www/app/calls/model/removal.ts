import { build } from '../../core/build.ts';
import { LOG } from '../../core/log.ts';
import { NOTIFICATIONS } from '../../device/notices/index.ts';
import { mergeCalls } from '../merge/merge.ts';
import { clearCall, detachSession } from './call-list.ts';
import { aggregate } from './call-states.ts';
import type { CallV2 } from './call.ts';
import { CALL_FEATURES, CALL_STATE, HOLD_STATE, TAG } from './constants.ts';
import type { CtiSession } from './cti-session.ts';
import { broadcastCallEvent, type CallEventFields } from './events.ts';
import { linkedCall, unlink } from './consultation-pair.ts';
import type { CallLookup } from './find-call.ts';
import { forgetDial } from './pending-dials.ts';
import { keepProperties } from './pending-properties.ts';
import { setPspCallTimeout } from './psp-timeout.ts';
import { calls } from './state.ts';

/** How long after a consultation an agent's line may get the unwanted call. */
const SINGLE_LINE_MS = 10_000;

interface Removal extends CallLookup {
  clearedCall: boolean;
  clearedSession: boolean;
  session: CtiSession | null;
}

/** Takes a session away, and with the last one the call, unless the softphone still carries it. */
export function removeSession(call: CallV2, session: CtiSession): Removal {
  const { sessionId } = session;
  if (!call.sessions[sessionId]) return { clearedCall: false, clearedSession: false, session: null };
  const removal: Removal = { clearedCall: false, clearedSession: true, session };
  const { ctiCallId } = call;
  session.state = CALL_STATE.IDLE;
  session.setNotHeld();
  session.pendingDtmf.sequence = '';
  detachSession(call, session);
  const left = call.sessions._length;
  if (left) {
    aggregate(call);
    LOG.d(
      TAG,
      `removeSession(${sessionId}) removed the session though there are still ${left} CTI session(s) left on this call`,
    );
    return removal;
  }

  clearTimeout(calls.failedCallTimers.get(ctiCallId));
  calls.failedCallTimers.delete(ctiCallId);
  forgetDial(call, ctiCallId);
  const partner = releasePartner(call, ctiCallId);
  if (checkSingleLinePSP(call, partner, removal)) {
    removal.clearedCall = true;
  } else if (call.pspCall) {
    aggregate(call);
    setPspCallTimeout(call);
  } else {
    clearCall(call);
    removal.clearedCall = true;
  }
  if (build.android) NOTIFICATIONS.clearEhduCall();
  return removal;
}

/** Either of the two may know of the other: while a consultation is being ended, only one does. */
function releasePartner(call: CallV2, ctiCallId: string): CallV2 | undefined {
  const partner =
    linkedCall(call) ?? calls.currentCtiCalls.find(({ consultLink }) => consultLink === ctiCallId);
  call.consultLink = null;
  if (!partner) return undefined;
  LOG.i(TAG, `removeSession(${ctiCallId}) the consultation call was cleared for ${partner.ctiCallId}`);
  unlink(partner);
  takeAsRetrieved(partner);
  if (partner.pspIsSingleLine && partner.pspCall && !call.pspCall) {
    delete partner.pspIsSingleLine;
    aggregate(partner);
    if (calls.acdMode) openSingleLineWindow();
  }
  return partner;
}

/** A server that never reported the hold won't report its end: it has offered to hold the call all along. */
function takeAsRetrieved(call: CallV2): void {
  const session = call.getFirstSession();
  if (session?.holdState !== HOLD_STATE.LOCAL_HOLD) return;
  if (!call.isFeatureAllowed(CALL_FEATURES.HOLD) || call.isFeatureAllowed(CALL_FEATURES.RETRIEVE)) return;
  session.holdState = HOLD_STATE.NO_HOLD;
  call.holdState = call.pspCall?.holdState ?? HOLD_STATE.NO_HOLD;
}

function openSingleLineWindow(): void {
  closeSingleLineWindow();
  calls.singleLineTerminateTimer = setTimeout(() => {
    calls.singleLineTerminateTimer = null;
    LOG.w(TAG, 'removeSession() no new CTI call was auto-terminated - something might have gone wrong!');
  }, SINGLE_LINE_MS);
}

export function closeSingleLineWindow(): void {
  clearTimeout(calls.singleLineTerminateTimer ?? undefined);
  calls.singleLineTerminateTimer = null;
}

/**
 * Clears the single-line marks once the softphone has as many calls as the server. Returns whether the call was merged
 * with its partner.
 */
function checkSingleLinePSP(call: CallV2, partner: CallV2 | undefined, removal: Removal): boolean {
  if (calls.currentPspCalls.length < calls.currentCtiCalls.length) return false;
  const sharedLine = call.pspIsSingleLine && partner?.pspIsSingleLine && !call.pspCall !== !partner.pspCall;
  if (partner?.pspIsSingleLine) aggregate(partner);
  for (const each of calls.currentCalls) delete each.pspIsSingleLine;
  if (!sharedLine) return false;
  mergeCalls(call, partner, removal);
  LOG.i(TAG, 'checkSingleLinePSP() merged calls as one got dropped');
  return true;
}

/** Takes one session away, or all of the call's, and announces it. */
export function clearCallSessions(call: CallV2, only?: CtiSession | null): void {
  let removal = only ? removeSession(call, only) : undefined;
  while (!only && call.sessions._length && !removal?.isMergedCall) {
    removal = removeSession(call, call.getFirstSession()!);
  }
  if (removal) announceRemoval(removal.mergedFrom ?? call, removal);
}

export function announceRemoval(
  call: CallV2,
  { clearedCall, session }: Removal,
  more?: CallEventFields,
): void {
  if (!session) return;
  const fields = { sessionId: session.sessionId, session, ...more };
  if (clearedCall) broadcastCallEvent('callCleared', call, { ...fields, isIdle: !calls.currentCalls.length });
  else broadcastCallEvent('callSessionCleared', call, fields);
}

/**
 * Clears all calls that the server has reported: without a live session, their state is unknown. The next session
 * reports them again.
 */
export function clearCtiCalls(): void {
  LOG.i(TAG, `clearCtiCalls() clearing out ${calls.currentCtiCalls.length} CTI calls.`);
  for (const call of calls.currentCtiCalls.slice()) {
    keepProperties(call);
    clearCallSessions(call);
  }
  calls.deadSessions.clear();
}
