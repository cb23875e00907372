import type { CallV2 } from '../../../calls/model/call.ts';
import { Locale } from '../../../core/locale.ts';
import { isPhoneNumber } from '../../../core/text/addresses.ts';
import { hidesCallee, shownName, shownNumber, withDepartment } from '../../../calls/call-party.ts';
import { groupTextOf } from '../../../calls/call-texts.ts';
import { USER } from '../../../server/user/index.ts';
import { CONTACTS } from '../../../store/contacts/index.ts';
import type { ContactLite } from '../../../store/contacts/types.ts';

/** Who is at the other end of a call that rings. */
export interface Caller {
  /** Empty where the number says all. */
  name: string;
  number: string;
  /** "via Sales" */
  group: string;
  /** Empty for somebody who is only a number. */
  initials: string;
  contact: ContactLite | null;
  /** The colleague whose presence is known. */
  presenceContact: ContactLite | null;
}

/** Latin letters, and the scripts of East Asia. */
const LETTER =
  /[A-Za-z\u00C0-\u00D6\u00D8-\u00F6\u00F8-\u024F\u2E80-\u2FDF\u2FF0-\u2FFF\u3040-\u312F\u31C0-\u4DBF\u4E00-\u9FFF\uF900-\uFAFF\uFE30-\uFE4F]/;

export function callerOf(call: CallV2): Caller {
  const { contact = null, presenceContact = null } = hidesCallee(call) ? {} : call;
  const pickupCode = USER.account.groupCallPickupFAC;
  const isPickup = Boolean(pickupCode) && call.getDisplayNumber().includes(pickupCode!);
  const name = isPickup ? Locale.S.CallInitiated : shownName(call);
  const label = name || Locale.S.UnknownCaller;
  const number = isPickup ? '' : shownNumber(call);
  return {
    name: label === number ? '' : withDepartment(label, presenceContact),
    number,
    group: groupTextOf(call.groupNumber, call.groupName),
    initials: initialsOf(name, contact),
    contact,
    presenceContact,
  };
}

function initialsOf(name: string, contact: ContactLite | null): string {
  if (!name || isPhoneNumber(name)) return '';
  return contact ? CONTACTS.getContactInitials(contact) : (LETTER.exec(name)?.[0].toUpperCase() ?? '');
}
