import { startChat } from './open-chat.ts';
import { PHONE_UI } from '../calls/dial/phone-ui.ts';
import { PRESENCE } from '../presence/index.ts';
import { USER } from '../server/user/index.ts';
import { CONTACTS } from '../store/contacts/index.ts';
import type { ContactLite } from '../store/contacts/types.ts';

// The ways to all members of a group at once.

const others = (ids: readonly string[]) => ids.filter((id) => id !== USER.account.contactID);

/** Whether a chat would reach anybody. Who hides their presence may be there. */
export function anyAvailable(contacts: readonly ({ login?: string } | null)[]): boolean {
  return contacts.some(
    (contact) =>
      contact && (PRESENCE.isContactPresencePrivacyEnabled(contact) || PRESENCE.isAvailableIM(contact)),
  );
}

/** The group's members. In place of one who has left the directory stands null. */
export function chatList(ids: readonly string[], includeSelf = false): (object | null)[] {
  const contacts = others(ids).map((id) => CONTACTS.getContactById(id));
  return includeSelf ? [USER.contact ?? null, ...contacts] : contacts;
}

export function chatToGrp(ids: readonly string[]): void {
  const contacts = chatList(ids, true).filter((contact) => contact !== null);
  void startChat(contacts);
}

/** A group can be called when it has one member besides the user. */
export function canCall(ids: readonly string[]): [contact: ContactLite, number: string] | false {
  const [id, ...more] = others(ids);
  const contact = id && more.length === 0 ? CONTACTS.getContactById(id) : null;
  const number = contact && CONTACTS.getPrimPhone(contact);
  return contact && number ? [contact, number] : false;
}

export function callGrp(ids: readonly string[]): void {
  const callee = canCall(ids);
  if (callee) PHONE_UI.makePhoneCall(callee[1], callee[0]);
}
