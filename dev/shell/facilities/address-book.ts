import { html } from 'lit/html.js';
import type { AddressBookEntry } from '../../../www/app/device/plugin/device-contact.ts';
import type { ContactFull } from '../../../www/app/store/contacts/types.ts';
import type { permissions } from '../../../www/host/permissions.ts';
import { answer, page, provide, shell, type Facility } from '../shell.ts';

const KEY = 'shell.addressBook';

/** Android's codes for a mobile number, and for a number and an address at work. */
const [MOBILE, WORK_PHONE, WORK_MAIL] = [2, 3, 2];

/** Phones have null for what a contact lacks, and some contacts say nothing at all. */
const lacking = { displayName: null, phoneNumbers: null, emails: null, imageDataUrl: null };

/** Written as phones and their users do. */
const seed: AddressBookEntry[] = [
  {
    ...lacking,
    id: '1',
    displayName: 'Mum',
    phoneNumbers: [{ type: `${MOBILE}`, value: '0171\u00a0555\u00a00001' }],
  },
  { ...lacking, id: '2' },
  {
    ...lacking,
    id: '3',
    displayName: 'Zoe\u0308 Dentist',
    phoneNumbers: [{ type: `${WORK_PHONE}`, value: '030 555\u20119090 x12' }],
  },
];

const entries = (): AddressBookEntry[] => JSON.parse(localStorage.getItem(KEY) ?? 'null') ?? seed;

function writeContact(json: string): boolean {
  const { firstName, lastName, phones, emails } = JSON.parse(json) as ContactFull;
  const book = entries();
  const entry: AddressBookEntry = {
    id: book.length + 1,
    displayName: [firstName, lastName].filter(Boolean).join(' '),
    phoneNumbers: phones?.phone?.map(({ name, number }) => ({
      type: name === 'Mobile' ? MOBILE : WORK_PHONE,
      value: number,
    })),
    emails: emails?.email?.map(({ address }) => ({ type: WORK_MAIL, value: address })),
  };
  localStorage.setItem(KEY, JSON.stringify([...book, entry]));
  return true;
}

/** The phone's own contacts. They are kept when the app starts again. */
export const addressBook: Facility = {
  name: 'Address book',
  platforms: ['android', 'ios'],
  install() {
    const { hasPermissions } = (globalThis as unknown as { zamPlugin: typeof permissions }).zamPlugin;
    shell.hands.addressBook = { entries };
    provide('zamPlugin', {
      // Granted here, as the browser's host has no address book and refuses it.
      hasPermissions: (names: string[]) =>
        hasPermissions(names.filter((name) => !name.endsWith('_CONTACTS'))),
      writeContact,
      readContacts: () => answer(() => page.kivo.readContacts(entries())),
      readContact: (id: string) =>
        answer(() => page.kivo.readContact(entries().find((entry) => String(entry.id) === id) ?? null)),
    });
  },
  panel: () =>
    html`<ol>
      ${entries().map(({ displayName }) => html`<li>${displayName}</li>`)}
    </ol>`,
};
