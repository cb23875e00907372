import { LOG } from '../../core/log.ts';
import { absorb } from '../model/call-list.ts';
import { tellSoftphone } from '../model/call-updates.ts';
import type { CallV2 } from '../model/call.ts';
import { CALL_DIRECTION, CALL_STATE, HOLD_STATE, TAG } from '../model/constants.ts';
import { getLogCall } from '../model/log-form.ts';
import { getRelatedCall, type CallLookup } from '../model/find-call.ts';

/** Fields that come from the server's record if they are set there. */
const WHERE_SET = [
  'displayNumber',
  'contact',
  'contactLabel',
  'presenceContact',
  'ehduNumber',
  'conferenceMaster',
  'groupNumber',
  'groupName',
  'remoteNumberOrigin',
  'remoteNameOrigin',
  'dialedNumber',
  'direction',
  'isLocalCall',
  'isACDCall',
  'isConferenceCall',
  'isAltConsult',
] as const;

/** Makes one record of two. The one with the softphone part stays, in its place. */
export function mergeCalls(
  one: CallV2,
  other: CallV2,
  lookup: CallLookup = {},
): { callV2: CallV2; obsoleteCallV2: CallV2 } {
  const complain = (both: string) => {
    const records = `thisCall: ${getLogCall(one, true)}, otherCall: ${getLogCall(other, true)}`;
    LOG.e(TAG, `mergeCalls() both calls have ${both}. UI issues expected! ${records}`);
  };
  if (one.pspCall && other.pspCall) complain('PSP calls');
  const staysFirst = one.pspCall && !(other.pspCall && one.ctiCallId);
  const [call, absorbed] = staysFirst ? [one, other] : [other, one];
  if (call.sessions._length) complain('CTI sessions');

  const wasCallback = isCallback(call, absorbed);
  absorb(call, absorbed);
  takeFields(call, absorbed);
  takeStates(call, absorbed, wasCallback);
  tellSoftphone(call);
  call.updateContacts(true);
  Object.assign(lookup, { isMergedCall: true, mergedFrom: absorbed });
  return { callV2: call, obsoleteCallV2: absorbed };
}

/** The server has called the softphone back, and holds it until the other side picks up. */
function isCallback(softphones: CallV2, servers: CallV2): boolean {
  const isCalling = servers.direction === CALL_DIRECTION.OUTGOING && servers.state === CALL_STATE.CALLING;
  return (
    isCalling && softphones.state === CALL_STATE.ACTIVE && softphones.holdState === HOLD_STATE.REMOTE_HOLD
  );
}

function takeFields(call: CallV2, absorbed: CallV2): void {
  const { displayLabel, isUnknownCaller, action, consultLink, confParticipants } = absorbed;
  Object.assign(call, { displayLabel, isUnknownCaller, action, consultLink, confParticipants });
  for (const field of WHERE_SET) if (absorbed[field]) Object.assign(call, { [field]: absorbed[field] });
  const times = [call.timeActive, absorbed.timeActive].filter(Boolean);
  call.timeActive = times.length ? Math.min(...times) : 0;
  Object.assign(call.props, absorbed.props);
}

function takeStates(call: CallV2, absorbed: CallV2, wasCallback: boolean): void {
  const leader = call.pspIsSingleLine ? null : call.pspCall;
  if (wasCallback) {
    LOG.i(TAG, 'mergeCalls() merged call is a callback call - enforcing the correct call and hold state');
    call.state = CALL_STATE.CALLING;
    call.holdState = HOLD_STATE.NO_HOLD;
  } else {
    const { state = CALL_STATE.IDLE } = call.getFirstSession() ?? {};
    call.state = leader?.callState ?? (state === CALL_STATE.IDLE ? call.state : state);
  }
  if (absorbed.pspIsSingleLine) leaveSingleLine(call, absorbed);
  else if (!wasCallback) call.holdState = (leader ?? absorbed).holdState;
}

function leaveSingleLine(call: CallV2, absorbed: CallV2): void {
  LOG.i(TAG, 'mergeCalls() resetting erroneously assumed PSP single line mode in all linked participants.');
  for (const each of [call, absorbed, getRelatedCall(absorbed, true)]) delete each?.pspIsSingleLine;
}
