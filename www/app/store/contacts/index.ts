import { chunk } from 'es-toolkit';
import { build } from '../../core/build.ts';
import { kivo } from '../../core/kivo.ts';
import { LOG } from '../../core/log.ts';
import { stringifyError } from '../../core/utils/records.ts';
import { ErrorResponseError, ObjectNotFoundError, Throw } from '../../server/errors.ts';
import { isOutOfReach } from '../../server/http/probe.ts';
import { SERVICES } from '../../server/services/index.ts';
import { SETTINGS } from '../../server/settings/index.ts';
import { USER } from '../../server/user/index.ts';
import * as helper from './helper.ts';
import { departmentOf } from './rows.ts';
import type { ContactFull, ContactLite } from './types.ts';
import { DATASTORE } from '../datastore.ts';
import * as device from './device.ts';
import { contactsOf, corporate, fullyLoadDefer, personal, takeIn } from '../directory/directory.ts';
import { updateContactsFromZip } from '../directory/file-sync.ts';
import { load, loaded } from '../directory/load.ts';
import { MAX_REQ } from '../directory/pull.ts';
import * as sync from '../directory/sync.ts';
import { getExternalContacts } from './external.ts';
import { IMAGE_CACHE, type ImageOptions } from '../image-cache.ts';
import { getPNI, prefixPhones, updatePNI } from '../numbers/peer-prefixes.ts';
import { PHONE_CACHE } from '../numbers/phone-index.ts';
import { STORAGE } from '../storage.ts';

const TAG = 'Contacts';

/** Windows, as the browser's platform data name it. */
const WINDOWS = 4;

/** The people whom the company and the device know. */
export const CONTACTS = {
  // The bus messages that tell of changes, and their types.
  CHANGE_MESSAGE: 'contactsmodel' as const,
  PERSONAL_CHANGE_MESSAGE: 'devcontacts' as const,
  EXTERNAL_CHANGE_MESSAGE: 'extcontacts' as const,
  LIST_CHANGED: 'list' as const,
  CONTACT_CHANGED: 'contact' as const,
  SYNC_COMPLETED: 'syncdone' as const,
  SYNC_FAILED: 'syncfailed' as const,
  LOAD_FINISHED: 'loadfinished' as const,

  onStart,
  /** A promise only because hosts expect one: it doesn't wait for the end, which `isFullyLoaded` tells. */
  load: async (): Promise<void> => load(),
  startSync: sync.startSync,
  refreshContacts: sync.refreshContacts,
  synchronizeContacts: sync.synchronizeContacts,
  showRefreshButton: sync.showRefreshButton,
  updateContactsFromZip,
  /** Settles once the stored directory is in memory. */
  isFullyLoaded: (): Promise<void> => fullyLoadDefer.promise,
  isSyncDone: sync.isSyncDone,
  /** Settles with the first complete sync. */
  isSyncDonePromise: (): Promise<void> => sync.syncDoneDeferred.promise,
  get contactsSyncFailed(): boolean {
    return sync.contactsSyncFailed();
  },

  /** The matching contacts, the best first. Without `max`, all of them. */
  getContacts: (text = '', skip = 0, max = 0, all = false): ContactLite[] =>
    corporate().query(text, skip, max, all),
  getContactById: (id: string): ContactLite | null =>
    (id.startsWith('Personal_') ? personal() : corporate()).get(id),
  getContactByLogin: (login: string): ContactLite | null => corporate().getByLogin(login),
  getContactByPrimaryEmail: (address: string): ContactLite | null =>
    corporate().getAllByPrimaryEmail(address)[0] ?? null,
  getContactsByPrimaryEmail: (address: string): ContactLite[] => corporate().getAllByPrimaryEmail(address),
  getContactByFerrunGuid: (guid: string): ContactLite | null => corporate().getByFerrunGuid(guid),
  getContactByPhone,
  getPersonalByPhone: getContactByPhone,
  removeFerrunGuids: (): void => corporate().removeFerrunGuids(),
  /** Whether anybody of these except the user is on the cloud platform. */
  anyoneHasFerrunGuid: (contacts: readonly ContactLite[]): boolean =>
    contacts.some(({ login, ferrunGuid }) => ferrunGuid && login !== USER.getUserLogin()),

  getContact,
  getFullContact,
  getFullContactById: (id?: string, force = false): Promise<ContactFull> =>
    id?.startsWith('Personal_') ? device.getFullDeviceContact(id) : getFullContact(id, force),
  retrieveContacts,

  // The device's address book, and the directories of other companies.
  startDeviceSync: device.startDeviceSync,
  followAddressBook: device.followAddressBook,
  deviceContactsLoaded: device.deviceContactsLoaded,
  isDeviceContactsLoaded: device.isDeviceContactsLoaded,
  loadDeviceContactsIfNotAlready: device.loadDeviceContactsIfNotAlready,
  hasDeviceContactsPermission: device.hasDeviceContactsPermission,
  getDeviceContacts: device.getDeviceContacts,
  getFullDeviceContact: device.getFullDeviceContact,
  findMatchingPersonalContact: device.findMatchingPersonalContact,
  addContactToPersonalContacts: device.addContactToPersonalContacts,
  getExternalContacts,

  addPNI,
  updatePNI,
  getPNI,

  getImageRequest,
  getImage: (contact: ContactLite): Promise<string | null> => getImageRequest(contact).catch(() => null),
  getContactInitials,
  getEmailString,

  getImageUrl: helper.getImageUrl,
  removeImage: helper.removeImage,
  getPhones: helper.getPhones,
  getPhonesWithLabel: helper.getPhonesWithLabel,
  getPrimPhone: helper.getPrimPhone,
  hasPublishedNumber: helper.hasPublishedNumber,
  obfuscatedNumber: helper.obfuscatedNumber,
  isObfuscatedNumber: helper.isObfuscatedNumber,
  getEmails: helper.getEmails,
  getPrimEmail: helper.getPrimEmail,
  getPreferredEmail: helper.getPreferredEmail,
  anyoneHasPrimEmail: helper.anyoneHasPrimEmail,
  sort: helper.sort,
  processContact: helper.processContact,
  getDepartmentName: departmentOf,
};

/** Starts the model. `clean` forgets all contacts, unless the device keeps the directory of the same server. */
async function onStart(clean = false): Promise<void> {
  sync.endSync();
  await loaded();
  corporate().release();
  personal().release();
  if (clean && !SETTINGS.keepCorpContactsTable()) {
    LOG.d(TAG, 'Clearing contact caches from storage before loading');
    await DATASTORE.clearDeviceContacts();
    await DATASTORE.clearContacts();
    await STORAGE.clearContactsTimestamp();
    await IMAGE_CACHE.clear();
    return load();
  }
  load();
  await USER.getContact(true).catch((error: unknown) => {
    LOG.w(TAG, `The user's own contact is not known: ${stringifyError(error)}`);
  });
}

function getContactByPhone(number?: string | null, name?: string | null): ContactLite | null {
  return PHONE_CACHE.getContact(number, name);
}

/** The contact of this id. A forced call asks the server. */
async function getContact(id: string | undefined, force = false): Promise<ContactLite> {
  const wanted = checkedId(id);
  const known = force ? null : corporate().get(wanted);
  const contact = known ?? takeIn([await fetchContact(wanted)]).contacts[0]!;
  if (wanted === USER.account.contactID && !(known && USER.contact)) {
    USER.contact = { ...contact };
    USER.updateUserLogin();
  }
  return contact;
}

/**
 * Fetches these contacts. The request is split if there are too many for one, or if the server refuses it, as it does
 * when one of them has been deleted.
 */
async function retrieveContacts(ids: readonly string[]): Promise<ContactLite[]> {
  if (ids.length <= MAX_REQ) {
    try {
      return takeIn(contactsOf(await SERVICES.getContacts(ids))).contacts;
    } catch (error) {
      if (ids.length < 2 || !(error instanceof ErrorResponseError)) throw error;
    }
  }
  const halves = chunk(ids, Math.ceil(ids.length / 2)).map((half) =>
    retrieveContacts(half).catch((error) => (isOutOfReach(error) ? Throw(error) : [])),
  );
  return (await Promise.all(halves)).flat();
}

/** The contact's full record as it is stored. A forced call gets it from the server. */
async function getFullContact(id: string | undefined, force = false): Promise<ContactFull> {
  const wanted = checkedId(id);
  if (force) {
    const contact = await fetchContact(wanted);
    takeIn([contact]);
    return addPNI(contact);
  }
  const found: (ContactFull | undefined)[] = [];
  await DATASTORE.loadContact(wanted, (contact) => found.push(contact));
  return found[0] ? addPNI(found[0]) : ObjectNotFoundError.Reject(wanted);
}

async function fetchContact(id: string): Promise<ContactFull> {
  const [contact] = contactsOf(await SERVICES.getContacts([id]));
  return contact ?? ObjectNotFoundError.Reject(id);
}

function checkedId(id: unknown): string {
  if (typeof id === 'string' && id) return id;
  LOG.e(TAG, `getContact(contactId: ${id}) - ID isn't provided - aborting`);
  throw new Error('Without an id there is no contact');
}

/** Brings what is dialled before the extensions of the contact's node into its numbers. */
async function addPNI(contact: ContactFull): Promise<ContactFull> {
  if (!contact.id.includes('#') || !contact.phones?.phone?.length) return contact;
  prefixPhones(contact, getPNI(contact));
  return contact;
}

/**
 * Gives the contact's picture. The first time in a run, the server is asked for a newer one. `onDevice` is called
 * for people from the device's address book.
 */
async function getImageRequest(
  contact: ContactLite | null | undefined,
  onDevice?: () => void,
  options: ImageOptions = {},
): Promise<string> {
  if (!contact) throw new Error('Nobody has a picture');
  if (contact.id.includes('Personal')) onDevice?.();
  const refetch = !contact.checkedImageUpdate;
  contact.checkedImageUpdate = true;
  return IMAGE_CACHE.get(helper.getImageUrl(contact), { ...options, refetch });
}

function getContactInitials(contact: Partial<ContactLite> | null | undefined, fallback = ''): string {
  const initial = (name = '') => [...name.trim()][0] ?? '';
  const initials = initial(contact?.firstName) + initial(contact?.lastName);
  return (initials || initial(fallback)).toUpperCase();
}

/** The addresses of these contacts in the form in which the system's mail program takes several. */
function getEmailString(contacts: readonly ContactLite[]): string {
  const isWindows = build.win10 || kivo.platformData?.OS === WINDOWS;
  const addresses = contacts.map((contact) => helper.getPreferredEmail(contact)).filter(Boolean);
  return addresses.join(isWindows ? '; ' : ',');
}
