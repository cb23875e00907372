import { build } from '../../../core/build.ts';
import { kivo } from '../../../core/kivo.ts';
import { Locale } from '../../../core/locale.ts';
import { LOG } from '../../../core/log.ts';
import { settings } from '../../../core/settings/tree.ts';
import { alt } from '../../../core/tracing/usage-metrics.ts';
import { msSince } from '../../../core/utils/waiting.ts';
import { WSP } from '../../../server/socket/index.ts';
import { isTelephonyOnlyMode } from '../../../server/user/rights.ts';
import type { dialogBase } from '../../../widgets/dialogs/dialog-base.ts';
import { autoDismissToast } from '../../../widgets/notices/notices.ts';
import { showToast } from '../../../widgets/dialogs/ok-dialogs.ts';
import { onHelpFailed } from '../../dial/help.ts';
import { CALLS } from '../../index.ts';
import type { CallV2 } from '../../model/call.ts';
import { CALL_STATE } from '../../model/constants.ts';
import type { CallModelEvent } from '../../model/events.ts';
import { TONES } from '../../sound/tones.ts';
import { doEndCall } from '../actions/answer.ts';
import { unattended, type CallChoice } from '../actions/selection.ts';
import { TAG } from '../constants.ts';
import { isRinging } from '../list/primary.ts';
import { isNewCallAllowed, type AllowedCalls } from '../new-call.ts';
import { isOtherCallsActive, showCallViews } from '../queries.ts';
import { ui } from '../state.ts';
import { deskPhoneFailure, softphoneFailure, type FailureWords } from './failures.ts';

type Code = string | number | null | undefined;

/** In ms: how long a failure is shown while another call rings. */
const BESIDE_RINGING = 4000;

interface CallFailedNotice {
  kind: 'softphone' | 'deskPhone' | 'callthrough';
  dialog: dialogBase | undefined;
  call?: CallChoice;
  stopTone?: () => void;
}

/** The failure on the screen. A call's legs may each fail, but the user hears of one only. */
let notice: CallFailedNotice | undefined;
let briefAt = -Infinity;

/** Says why a call failed, and tells whether it did. */
export function showCallFailed(isPSP: boolean, call: CallChoice, reason?: Code, extended?: Code): boolean {
  if (isPSP && notice?.kind === 'deskPhone') dismissCallFailed();
  if (call?.isForHelp && !call.timeActive && (isPSP || onHelpFailed(call))) {
    // The search for another phone tells the user (`dial/help.ts`). A softphone's call reports its failure itself.
    if (isPSP || !call.pspCall) endFailedCall(call, isPSP, call.pspCall);
    return true;
  }
  if (!isPSP && !settings.fullCTIEnabled && !call?.ehduNumber && !showCallViews()) {
    LOG.d(TAG, 'showCallFailed() the desk phone says it itself');
    return false;
  }
  if (isShowing()) return false;

  const words = isPSP ? softphoneWords(call, reason, extended) : deskPhoneFailure(`${reason}`, isConnected());
  if (words.isDropped) kivo.logCheckpoint(alt.checkpoint.PSPDroppedCall);
  const failedLeg = call?.pspCall;
  const onClose = () => {
    notice = undefined;
    if (call) endFailedCall(call, isPSP, failedLeg);
  };
  if (ui.entries.some(({ callV2 }) => callV2 !== call && isRinging(callV2))) {
    // A dialog would cover the ringing call's buttons, and a tone would drown its ring.
    if (msSince(briefAt) > BESIDE_RINGING) autoDismissToast(Locale.S[words.message], BESIDE_RINGING);
    briefAt = Date.now();
    onClose();
    return true;
  }
  const { newToast, dialog, stopTone } = showToast(Locale.S[words.message], Locale.S[words.title], {
    tone: words.tone && TONES.toneType[words.tone],
    onClose,
    tags: { PSP: isPSP, call: true, error: true },
    errorForTOMode: isTelephonyOnlyMode(),
  });
  if (newToast) notice = { kind: isPSP ? 'softphone' : 'deskPhone', dialog, call, stopTone };
  return true;
}

const isConnected = () => WSP.getStatus() === WSP.WSP_Success;

/** Looks at the page, as others can remove a toast without telling. */
function isShowing(): boolean {
  const shows = Boolean(notice?.dialog?.background.isConnected);
  if (shows) LOG.d(TAG, 'A failure is on the screen already');
  return shows;
}

function softphoneWords(call: CallChoice, code: Code, extendedCode: Code): FailureWords {
  const allowed: AllowedCalls = {};
  const hasRoom = isOtherCallsActive(call, true) && isNewCallAllowed(allowed, true);
  return softphoneFailure({
    code: String(code),
    extendedCode: String(extendedCode),
    age: call ? Date.now() - call.timeInit : Infinity,
    isSecondCall: hasRoom && !allowed.all && Boolean(allowed.softphone),
    isConnected: isConnected(),
  });
}

/** Ends what is left of a failed call. By the time its toast closes, the record may belong to a working call. */
function endFailedCall(call: CallV2, isPSP: boolean, failedLeg: unknown): void {
  const session = call.getFirstSession();
  const isOurs = call.isLocalCall || call.ehduNumber || isOtherCallsActive(call);
  if (call.pspCall && call.pspCall === failedLeg) {
    unattended(doEndCall(call, session, true));
  } else if (!isPSP && call.ctiCallId && isOurs && call.state !== CALL_STATE.TERMINATING) {
    unattended(CALLS.endCtiCall(session, call));
  } else if (isPSP && build.browser && !call.pspCall) {
    unattended(doEndCall(call, session, true));
  } else {
    LOG.d(TAG, 'endFailedCall() there is nothing to terminate');
  }
}

/**
 * Stops a failed call's tone when another call begins or is taken up again. Once another is answered, the notice would
 * cover its buttons and seem to speak of it.
 */
export function leaveToOtherCall({ type, callV2 }: CallModelEvent, wasAlerting: boolean): void {
  if (!notice || notice.call === callV2) return;
  const isTaken = type === 'callStateChanged' && callV2?.state === CALL_STATE.ACTIVE;
  if (isTaken && wasAlerting) dismissCallFailed();
  else if (isTaken || type === 'newCall' || type === 'newPspCall') notice.stopTone?.();
}

/** Closes the notice; with a call given, only if it is about that one. */
export function dismissCallFailed(call?: CallChoice): void {
  if (!notice || (call && notice.call !== call)) return;
  const { dialog } = notice;
  notice = undefined;
  dialog?.dismiss(true);
}

export function showCallthroughCallFailed(reason: string, dialledNumber?: string): void {
  if (notice?.kind !== 'softphone') dismissCallFailed();
  if (isShowing()) return;
  const onClose = () => {
    notice = undefined;
    if (!dialledNumber) return;
    for (const call of CALLS.currentCtiCalls.slice()) endHangingSession(call, dialledNumber);
  };
  const title = `${Locale.S.CallError}: ${Locale.S.Callthrough}`;
  const tags = { PSP: true, call: true, error: true, callthrough: true };
  const { newToast, dialog } = showToast(reason, title, { onClose, tags });
  if (newToast) notice = { kind: 'callthrough', dialog };
}

function endHangingSession(call: CallV2, number: string): void {
  const hanging = call
    .getSessions()
    .find(({ latestEvent }) => (latestEvent.DIALED_DIGITS || call.displayNumber) === number);
  if (!hanging) return;
  LOG.i(TAG, `Terminating the hanging failed CTI session ${hanging.sessionId}`);
  unattended(CALLS.endCtiCall(hanging, call));
}
