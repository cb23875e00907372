import { kivo } from '../../core/kivo.ts';
import { Locale } from '../../core/locale.ts';
import { LOG } from '../../core/log.ts';
import { alt } from '../../core/usage-metrics.ts';
import type { JSView } from '../../core/view.ts';
import { CONTACTS } from '../../store/contacts.ts';
import { ListTab, type Found, type TabInit } from './listTab.ts';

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
  LOG.d('contacts', `Get device contacts list with search string: ${text}`);
  const { ContactsPermissionsError, NoResults, NoPersonalContacts } = Locale.S;
  if (!(await CONTACTS.hasDeviceContactsPermission()))
    return { people: [], reason: ContactsPermissionsError };
  return { people: await CONTACTS.getDeviceContacts(text), reason: text ? NoResults : NoPersonalContacts };
}
