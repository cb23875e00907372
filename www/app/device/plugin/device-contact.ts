import type { DeviceContact } from '../../store/contacts/types.ts';
import { Locale } from '../../core/locale.ts';
import { asList } from '../../core/utils/records.ts';

interface Entry {
  type?: number | string;
  value?: string;
}

/** An entry of the phone's address book, as the native part hands it over. */
export interface AddressBookEntry {
  id: string | number;
  displayName?: string | null;
  emails?: readonly Entry[] | null;
  phoneNumbers?: readonly Entry[] | null;
  /** A data URL. */
  imageDataUrl?: string | null;
}

type Label = 'Main' | 'HomeField' | 'MobileField' | 'WorkField';

// Android's own codes, which differ between the two. What isn't here is "other".
const emailLabels: Record<number, Label> = { 1: 'HomeField', 2: 'WorkField', 12: 'Main' };
const phoneLabels: Record<number, Label> = { 1: 'HomeField', 2: 'MobileField', 3: 'WorkField', 12: 'Main' };

const labelFor = (labels: Record<number, Label>, { type }: Entry): string =>
  Locale.S[labels[parseInt(String(type))] ?? 'OtherField'];

/** The entry in the directory's shape, and the picture that its `devicePictureUrl` stands for. */
export function fromAddressBook(entry: AddressBookEntry): { contact: DeviceContact; picture?: string } {
  const { id, displayName, emails, phoneNumbers } = entry;
  const name = (displayName ?? '').normalize();
  const blank = name.indexOf(' ');
  const contact: DeviceContact = {
    _isPersonal: true,
    contactType: 'Personal',
    id: `${PREFIX}${id}`,
    firstName: name.slice(0, Math.max(blank, 0)),
    lastName: name.slice(blank + 1),
    phones: {
      phone: asList(phoneNumbers).map((phone) => ({
        name: labelFor(phoneLabels, phone),
        number: phone.value ?? '',
        dialType: 'Phone',
      })),
    },
    emails: {
      email: asList(emails).map((email) => ({
        name: labelFor(emailLabels, email),
        address: email.value ?? '',
      })),
    },
    presences: { presence: [] },
  };
  const picture = jpegOf(entry.imageDataUrl ?? '');
  if (picture) contact.devicePictureUrl = `deviceContactImage${id}`;
  return { contact, picture };
}

/** Declares any picture a JPEG, as the image cache does. Browsers detect the real type from its bytes. */
function jpegOf(dataUrl: string): string | undefined {
  const mark = ';base64,';
  const at = dataUrl.startsWith('data:image') ? dataUrl.indexOf(mark) : -1;
  return at < 0 ? undefined : `data:image/jpeg;base64,${dataUrl.slice(at + mark.length)}`;
}

const PREFIX = 'Personal_';

/** The id that the phone itself uses. */
export const addressBookId = (id: string): string => (id.startsWith(PREFIX) ? id.slice(PREFIX.length) : id);
