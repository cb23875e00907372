import type { CallV2 } from '../../calls/model/call.ts';
import { CALL_PUBLISH_STATE } from '../../calls/model/constants.ts';
import { Locale } from '../../core/locale.ts';
import { PRIVATE_NUMBER } from '../../core/text/unpublished-numbers.ts';
import { USER } from '../../server/user/index.ts';
import { obfuscatedNumber } from '../../store/contacts/helper.ts';
import type { ContactLite } from '../../store/contacts/types.ts';
import type { Person } from '../records.ts';

function wasDialledUnpublished(call: CallV2): boolean {
  return call.unpublishType() === CALL_PUBLISH_STATE.NUMBER;
}

/** Name and number of an unpublished line never show together. Who has dialled it knows the number. */
export function hidesCallee(call: CallV2): boolean {
  const isMaskedByServer =
    USER.account.pbxType === 'VORLUND_7710' && call.getDisplayNumber() === PRIVATE_NUMBER;
  return wasDialledUnpublished(call) && !isMaskedByServer;
}

/** This call server has it the other way round: its calls keep the name, and lose the number. */
const masksDialledNumbers = () => USER.account.pbxType === 'KOLBREK_Q8820';

/** Empty for somebody unknown. A caller without a name has the number for one. */
export function shownName(call: CallV2): string {
  const isHidden = hidesCallee(call) && !masksDialledNumbers();
  const isUnknown = call.isUnknownCaller && !call.contactLabel;
  return isHidden || isUnknown ? '' : obfuscatedNumber(call.getDisplayLabel(true));
}

export const shownLabel = (call: CallV2): string => shownName(call) || Locale.S.UnknownCaller;

export function shownNumber(call: CallV2, number = call.getDisplayNumber()): string {
  return wasDialledUnpublished(call) && !masksDialledNumbers() ? number : obfuscatedNumber(number);
}

export function withDepartment(name: string, person?: Person | null): string {
  const { departmentName }: Partial<ContactLite> = person ?? {};
  return departmentName ? `${name} - ${departmentName}` : name;
}
