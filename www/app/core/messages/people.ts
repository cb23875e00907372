import type { Deferred } from '../deferred.ts';
import type { GroupChange } from '../../store/groups/table.ts';
import type { ContactChange } from '../../store/contacts/cache.ts';
import type { Bare } from './index.ts';

/** Contacts, groups, and the shortcuts on the home page. */
export interface PeopleMessages {
  contactsmodel: ContactChange;
  /** The device's own address book. */
  devcontacts: ContactChange | { type?: never };
  extcontacts: { type: 'list'; query: string; success: boolean; count: number };
  groupsmodel: GroupChange;

  /** From the page of contacts to its tabs. */
  contactsQueryUpdate: { query: string };
  contactSelected: { contact: { id?: string } | null | undefined; defer: Deferred<HTMLElement | null> };
  corporateOpened: Bare;
  corporateClosed: Bare;
  personalOpened: Bare;
  personalClosed: Bare;
  externalsOpened: Bare;
  externalsClosed: Bare;
  groupsOpened: Bare;
  groupsClosed: Bare;
  groupsEditMode: { value: boolean };
  removeGroupMember: { contactId: string };
  /** The item that a page shows was deleted elsewhere. */
  deleteDependentSubpage: { item: unknown };

  shortcuts: { type: 'syncdone' };
  shortcutsChanged: Bare;
  /** The tiles have to be redrawn. */
  redisplayShortcuts: Bare;
  /** The server's list of tiles has changed, and will be fetched in a moment. */
  saving: { isEditor: boolean };
  quitEditMode: Bare;
  /** A tile was added, and the inbox may cover it. */
  forceOpen: { view: 'notifications' };
  /** The inbox is hidden while tiles are moved. */
  hideNotifications: Bare;
  showNotifications: Bare;
}
