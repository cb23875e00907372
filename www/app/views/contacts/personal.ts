import { dialStringForLog } from '../../core/text/dialled.ts';
import { kivo } from '../../core/kivo.ts';
import { Locale } from '../../core/locale.ts';
import { LOG } from '../../core/log.ts';
import { alt } from '../../core/tracing/usage-metrics.ts';
import type { JSView } from '../../core/view/view.ts';
import { CONTACTS } from '../../store/contacts/index.ts';
import { ListTab, type Found, type TabInit } from './list-tab.ts';

/** The device's address book, once its user allows that. */
export function viewdevicecontacts(view: JSView, init: TabInit): void {
  new ListTab(view, init, {
    name: 'personal',
    label: Locale.S.Personal,
    changes: CONTACTS.PERSONAL_CHANGE_MESSAGE,
    find,
    onOpen: () => kivo.logCheckpoint(alt.checkpoint.ViewPersonalContacts),
  });
}

async function find(text: string): Promise<Found> {
  LOG.d('contacts', `Get device contacts list with search string: ${dialStringForLog(text)}`);
  const { ContactsPermissionsError, NoResults, NoPersonalContacts } = Locale.S;
  if (!(await CONTACTS.hasDeviceContactsPermission()))
    return { people: [], reason: ContactsPermissionsError, icon: 'error' };
  const people = await CONTACTS.getDeviceContacts(text);
  return text ? { people, reason: NoResults } : { people, reason: NoPersonalContacts, icon: 'contacts' };
}
