import { PHONE } from '../../../calls/dial/phone.ts';
import type { CallUiEntry } from '../../../calls/ui/list/entry.ts';
import { IS_DESKTOP_CLIENT } from '../../../core/platform.ts';
import { settings } from '../../../core/settings/tree.ts';
import { isSameId, type Destination } from '../../../server/user/numbers/destination-record.ts';
import { USER } from '../../../server/user/index.ts';
import { PSP } from '../../../softphone/index.ts';
import { PopupList, type ListPopup } from '../../../widgets/menus/popup-list.ts';
import { answerItem } from './device-line.ts';

// On which phone a plain "Accept" answers, wherever its button stands.

const isCalledWith = ({ id }: Destination) => isSameId(id, PHONE.callUsing());

/** On mobile devices the softphone if it rings, else the phone that is set to call with. */
export function defaultPhoneOf({ answerDests, callV2: { pspCall } }: CallUiEntry): Destination | undefined {
  if (answerDests.length === 0) return undefined;
  const softphone = USER.activeSipPhoneDest;
  // The server may tell of the call before the softphone has it.
  if (!IS_DESKTOP_CLIENT && (pspCall || answerDests.some((phone) => phone === softphone))) return softphone;
  return answerDests.find(isCalledWith) ?? (pspCall ? softphone : answerDests[0]);
}

/**
 * Whether the user has to say where to answer: the call rings elsewhere only, although they call with the softphone or
 * talk on it.
 */
export function isSoftphoneMissing({ answerDests }: CallUiEntry): boolean {
  if (answerDests.length === 0) return false;
  if (settings.callUsingType === 'SoftPhone' && !answerDests.some(isCalledWith)) return true;
  return PSP.isAnsweredCall() && !answerDests.some((phone) => phone === USER.activeSipPhoneDest);
}

export function choosePhone(
  { answerDests }: CallUiEntry,
  button: Element,
  answerOn: (phone: Destination) => void,
): ListPopup {
  const { left, width, top, bottom } = button.getBoundingClientRect();
  const items = answerDests.map((phone) => answerItem(phone, () => answerOn(phone)));
  return PopupList(left + width / 2, { up: top, down: bottom }, items);
}
