/* oxlint-disable no-throw-literal -- hosts know these values */
import { getImageUrl } from '../../store/contacts/helper.ts';
import type { ContactFull, DeviceContact } from '../../store/contacts/types.ts';
import { IMAGE_CACHE } from '../../store/image-cache.ts';
import { AnswerSlot } from '../../core/bridge/answers.ts';
import { qd$ } from '../../core/bridge/promises.ts';
import { LOG } from '../../core/log.ts';
import { tryCall } from '../../core/namespace.ts';
import { addressBookId, fromAddressBook, type AddressBookEntry } from './device-contact.ts';
import { ask, zamPlugin } from './native.ts';
import { permissions } from './permissions.ts';

/** The longest time for which the conversion may block the page, in ms. */
const SLICE = 8;

const lists = new AnswerSlot<[entries: unknown]>();
const records = new AnswerSlot<[entry: AddressBookEntry | null]>();

export const addressBook = {
  /** Without the permission this rejects with nothing, which callers take for an empty address book. */
  async getDeviceContacts(): Promise<DeviceContact[]> {
    if (!(await permissions.hasContactsPermission())) throw undefined;
    const entries = await ask(lists, () => zamPlugin().readContacts());
    if (!Array.isArray(entries)) throw new Error('The address book came without a list');
    LOG.i('plugin', `Retrieved device contacts from plugin. No of contacts: ${entries.length}`);
    return convertAll(entries);
  },

  async getDeviceContact(id: string): Promise<DeviceContact> {
    const entry = await ask(records, () => zamPlugin().readContact(addressBookId(id)));
    if (!entry) throw new Error('The address book has no such contact');
    return convertDeviceContact(entry);
  },

  async addContactToPersonalContacts<Contact extends ContactFull>(contact: Contact): Promise<Contact> {
    const written = Object.assign(contact, { base64Picture: await pictureOf(contact) });
    if (!zamPlugin().writeContact(JSON.stringify(written))) throw 'Failed to write contact to device';
    return contact;
  },

  convertDeviceContact,
};

/** Called by the native part. */
export const addressBookAnswers = {
  readContacts: lists.answer,
  readContact: records.answer,
};

/** A picture goes to the image cache, under the name that the contact then bears. */
function convertDeviceContact(entry: AddressBookEntry): DeviceContact {
  const { contact, picture } = fromAddressBook(entry);
  // Without room for the picture, the contact just has none.
  if (picture) IMAGE_CACHE.setCachedImageFromHash(contact.devicePictureUrl!, picture).catch(() => {});
  return contact;
}

/** Converts in slices, as thousands of contacts with pictures would block the page. */
async function convertAll(entries: readonly AddressBookEntry[]): Promise<DeviceContact[]> {
  const contacts: DeviceContact[] = [];
  let end = performance.now() + SLICE;
  for (const entry of entries) {
    if (performance.now() >= end) {
      await qd$.wait(0);
      end = performance.now() + SLICE;
    }
    // A contact that is broken is left out, not the whole book.
    tryCall(() => contacts.push(convertDeviceContact(entry)));
  }
  return contacts;
}

async function pictureOf(contact: ContactFull): Promise<string> {
  const address = contact.pictureUrl && getImageUrl(contact);
  return address ? IMAGE_CACHE.getCachedImage(address) : '';
}
