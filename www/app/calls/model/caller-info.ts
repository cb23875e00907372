import { Locale } from '../../core/locale.ts';
import { CALL_UI } from '../ui/index.ts';
import { isKolbrekPbx } from '../../server/user/gates.ts';
import { USER } from '../../server/user/index.ts';
import { CALL_DIRECTION, type CallDirection } from './constants.ts';
import type { CtiCallEvent } from './cti-event.ts';

/** Who is on the other side, and by which way the call came. */
export interface CtiCallerInfo {
  callerNum: string;
  callerName: string;
  /** Nobody is named: `callerName` only says so. */
  isUnknown: boolean;
  groupNumber?: string;
  groupName?: string;
  /** Who was called first. */
  callerNumOrig?: string;
  callerNameOrig?: string;
}

const directions: Record<string, CallDirection> = {
  CallReceivedEvent: CALL_DIRECTION.INCOMING,
  CallOriginatedEvent: CALL_DIRECTION.OUTGOING,
  CallDeliveredEvent: CALL_DIRECTION.OUTGOING,
};

export function getCtiCallerInfo(event: CtiCallEvent, call: { direction: CallDirection }): CtiCallerInfo {
  const role = remoteRole(event, call.direction || directions[event.EVENT__NAME!]);
  const isUnknown = !role && event.EVENT__NAME !== 'CallOriginatedEvent';
  const nobody = isUnknown ? Locale.S.UnknownCaller : Locale.S.CallInitiated;
  const callerNum = role ? event[`DI2_${role}_DEVICE_DN`]! : '';
  return {
    callerNum,
    callerName: role ? event[`DI2_${role}_DEVICE_NAME`] || callerNum : nobody,
    isUnknown,
    ...groupOf(event),
    callerNumOrig: event.DI2_ORIG_DEST_DEVICE_DN,
    callerNameOrig: event.DI2_ORIG_DEST_DEVICE_NAME,
  };
}

function remoteRole(event: CtiCallEvent, direction: CallDirection | undefined) {
  if (event.DI2_OTHER_DEVICE_DN) return isAnsweredByAnother(event) ? 'CONNECTED' : 'OTHER';
  if (event.DI2_CONNECTED_DEVICE_DN) return 'CONNECTED';
  if (event.DI2_CALLED_DEVICE_DN && direction === CALL_DIRECTION.OUTGOING) return 'CALLED';
  if (event.DI2_CALLING_DEVICE_DN && direction === CALL_DIRECTION.INCOMING) return 'CALLING';
  return undefined;
}

/** A Kolbrek server goes on naming the one who was called as the other side, whoever has picked up. */
function isAnsweredByAnother(event: CtiCallEvent): boolean {
  const { DI2_OTHER_DEVICE_DN: other, DI2_CONNECTED_DEVICE_DN: connected } = event;
  if (!isKolbrekPbx() || !connected || connected === other) return false;
  return other === event.DI2_CALLED_DEVICE_DN && event.THIS_DEVICE_NUM === event.DI2_CALLING_DEVICE_DN;
}

function groupOf(event: CtiCallEvent): Pick<CtiCallerInfo, 'groupNumber' | 'groupName'> {
  const named = { groupNumber: event.GROUP_NUMBER, groupName: event.GROUP_NAME };
  const { pbxType } = USER.account;
  if (pbxType === 'KOLBREK_TQ_SEVEN' || pbxType === 'KOLBREK_Q8820') return named;
  if (pbxType !== 'VORLUND_7710') return {};
  if (named.groupNumber) return named;
  const first = event.DI2_ORIG_DEST_DEVICE_DN;
  if (first && CALL_UI.getGroupDetails(first)) {
    return { groupNumber: first, groupName: event.DI2_ORIG_DEST_DEVICE_NAME };
  }
  const agents = event.DI_ACD_AGENT_GROUP_DN;
  return agents ? { groupNumber: agents, groupName: event.DI_ACD_AGENT_GROUP_NAME } : {};
}
