import { Messenger } from '../../core/bus.ts';
import { kivo } from '../../core/kivo.ts';
import { Locale } from '../../core/locale.ts';
import { LOG } from '../../core/log.ts';
import { format } from '../../core/namespace.ts';
import { slots } from '../../core/slots.ts';
import { getNumberToCall } from '../../core/utils/call-texts.ts';
import { neighbours } from '../../neighbours.ts';
import { getPreferredEmail } from '../../store/contactHelper.ts';
import { DialogUtils } from '../../views/widgets/dialog-utils.ts';
import type { Person, SelectInfo } from '../records.ts';

// The ways to a person, for whoever shows one.

/** Opens the card of a contact, or of whoever a call was with. */
export function showContact(contact: Person | null, call?: unknown, info: SelectInfo = {}): void {
  if (!contact && !call) {
    LOG.e('contacts', 'showIt() Error locating contact');
    DialogUtils.showToast(Locale.S.ErrorLocCtct, Locale.S.DravixError);
  }
  Messenger.postBroadcastMessage({
    name: 'showSubPage',
    view: 'contactedit',
    msg: { name: 'editContact', contact, call },
    options: info,
    flushSubPageStack: info.flushSubPageStack,
  });
}

export function callContact(contact: Person): unknown {
  const number = getNumberToCall(contact);
  return number && neighbours.PHONE_UI?.makePhoneCall(number, contact, false, { enableHotkeys: true });
}

/** Opens the device's mail program. */
export async function mailContact(contact: Person): Promise<void> {
  const { NoEmailAddress, DravixError, EmailClientNotConfigured, EmailError } = Locale.S;
  const address = getPreferredEmail(contact);
  if (!address) {
    LOG.w('contacts', 'Attempt to email contact failed as there is no email address configured');
    DialogUtils.showToast(format(NoEmailAddress, contact.firstName, contact.lastName), DravixError);
  } else if ((await slots.PLATFORM_PLUGIN?.nativeEmailAvailable()) ?? true) {
    kivo.sendEmail(address, null, null, null);
  } else {
    LOG.i('contacts', 'Attempt to send email failed because email is not configured on this device');
    DialogUtils.showToast(EmailClientNotConfigured, EmailError);
  }
}
