import { Locale } from '../core/locale.ts';
import { PRIVATE_NUMBER } from '../core/text/unpublished-numbers.ts';
import type { Person } from '../items/records.ts';
import { MEET_MODEL } from '../meet/channel-meets/index.ts';
import { USER } from '../server/user/index.ts';
import { obfuscatedNumber } from '../store/contacts/helper.ts';
import type { ContactLite } from '../store/contacts/types.ts';
import type { CallV2 } from './model/call.ts';
import { CALL_PUBLISH_STATE } from './model/constants.ts';

// How the other side of a call is shown, on all screens and in all notices. Only the call itself has the number to dial.

function wasDialledUnpublished(call: CallV2): boolean {
  return call.unpublishType() === CALL_PUBLISH_STATE.NUMBER;
}

/** Whether the callee's name is hidden: of an unpublished line, nobody gets both the name and the number. */
export function hidesCallee(call: CallV2): boolean {
  const isMaskedByServer =
    USER.account.pbxType === 'VORLUND_7710' && call.getDisplayNumber() === PRIVATE_NUMBER;
  return wasDialledUnpublished(call) && !isMaskedByServer;
}

/** With this call server it is the other way round: calls to unpublished lines keep the name, and lose the number. */
const masksDialledNumbers = () => USER.account.pbxType === 'KOLBREK_Q8820';

/** The name that calls show: empty for somebody unknown, and the number for a caller without a name. */
export function shownName(call: CallV2): string {
  const meetName = MEET_MODEL.callIsMeetCall(call) && MEET_MODEL.getActiveMeet()?.meetName;
  if (meetName) return meetName;
  const isHidden = hidesCallee(call) && !masksDialledNumbers();
  const isUnknown = call.isUnknownCaller && !call.contactLabel;
  return isHidden || isUnknown ? '' : obfuscatedNumber(call.getDisplayLabel(true));
}

export const shownLabel = (call: CallV2): string => shownName(call) || Locale.S.UnknownCaller;

export function shownNumber(call: CallV2, number = call.getDisplayNumber()): string {
  return wasDialledUnpublished(call) && !masksDialledNumbers() ? number : obfuscatedNumber(number);
}

/** The name or, without one, the number. */
export const shownParty = (call: CallV2): string =>
  shownName(call) || shownNumber(call) || Locale.S.UnknownCaller;

export function withDepartment(name: string, person?: Person | null): string {
  const { departmentName }: Partial<ContactLite> = person ?? {};
  return departmentName ? `${name} - ${departmentName}` : name;
}
