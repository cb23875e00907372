import { isEqual } from 'es-toolkit';
import { build } from '../../../core/build.ts';
import { Locale } from '../../../core/locale.ts';
import { steadyTimeout } from '../../../core/steady-clock.ts';
import { NOTIFICATIONS } from '../../../device/notices/index.ts';
import { getGroupSuffixed } from '../../call-texts.ts';
import type { CallUiEntry } from '../list/entry.ts';
import { isRinging } from '../list/primary.ts';

/** What the system's notice says of the primary call. It shows only while that rings. */
export interface InboundCallNotice {
  callingNum: string;
  callerName: string;
  isPSP: boolean;
  /** Whether the call still rings. */
  isInbound: boolean;
  pspCallId: string;
}

/** In ms. A desktop's notice can't be changed once it shows: the caller's name gets time to arrive. */
const DESKTOP_DELAY = 700;

let current: InboundCallNotice | undefined;
/** Cancels a pending notice. */
let callOff: (() => void) | undefined;

function noticeOf({ displayNumber, displayLabel, callV2: call }: CallUiEntry): InboundCallNotice {
  const name = displayLabel || Locale.S.UnknownCaller;
  return {
    callingNum: displayNumber,
    callerName: getGroupSuffixed(name, call.groupNumber, call.groupName),
    isPSP: Boolean(call.pspCall),
    isInbound: isRinging(call),
    pspCallId: String(call.pspCall?.properties?.CallId ?? ''),
  };
}

function saysTheSame(one?: InboundCallNotice, other?: InboundCallNotice): boolean {
  if (!one?.isInbound || !other?.isInbound) return false;
  return one.callingNum === other.callingNum && one.callerName === other.callerName;
}

export function updateCallNotice(primary: CallUiEntry | null): void {
  const before = current;
  const notice = primary ? noticeOf(primary) : undefined;
  const differs = !isEqual(notice, before);
  // The softphone has joined the ringing. A browser raises no second notice for that: the first one must stay.
  if (build.browser && differs && saysTheSame(before, notice)) return void (current = notice);
  const isMissing =
    build.browser && notice && NOTIFICATIONS.isNotifNotActiveForInboundCall(notice.callingNum);
  if (!differs && !isMissing) return;
  if (before) clearRingingNotification(before.callingNum);
  if (!primary || !notice) return;
  // In a browser the notice waits until the server tells of the call.
  if (!build.browser || primary.callV2.ctiCallId) raise(notice);
}

function raise(notice: InboundCallNotice): void {
  callOff?.();
  current = notice;
  const show = () => NOTIFICATIONS.notifyInboundCall(notice);
  if (build.android || build.ios) show();
  else callOff = steadyTimeout(show, DESKTOP_DELAY);
}

export function clearRingingNotification(number?: string | null): void {
  callOff?.();
  NOTIFICATIONS.clearInboundCall(number || current?.callingNum);
  current = undefined;
}
