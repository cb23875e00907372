import { neighbours } from '../../neighbours.ts';
import { DialogUtils } from '../../views/widgets/dialog-utils.ts';
import { kivo } from '../kivo.ts';
import { Locale } from '../locale.ts';
import { LOG } from '../log.ts';
import { getNumberToCall } from '../utils/call-texts.ts';

type Contact = Parameters<typeof getNumberToCall>[0];

/** What hosts and screens ask the application to do with people, on `kivo.app`. */
export const contactActions = {
  /** Call screens are the main view's. */
  numCallScreensShowing: () => 0,
  /** The given phone, or the contact's first one. */
  callContact(contact: Contact, phone?: { number?: string } | null, options: object = {}): void {
    const number = getNumberToCall(contact, phone);
    if (number) neighbours.PHONE_UI?.makePhoneCall(number, contact, false, options);
  },
  chatToContact(contact: object, _unused?: unknown, options: object = {}): void {
    void neighbours.CHATS?.startChat([contact], null, null, false, options);
  },
  /** Several addresses in one text. */
  mailContacts(addresses: string): void {
    if (addresses) {
      kivo.sendEmail(addresses, null, null, null);
    } else {
      LOG.w('app', 'mailContacts() without an address');
      DialogUtils.showToast(Locale.S.InvalidEmailAddress, Locale.S.DravixError);
    }
  },
};
