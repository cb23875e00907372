import type { DataStore } from '../datastore.ts';
import { chats } from './chats.ts';
import { contacts } from './contacts.ts';
import { lifecycle } from './lifecycle.ts';
import { lists } from './lists.ts';
import { tokens } from './tokens.ts';
import { values } from './values.ts';

/** The local database in the web view's object store: database "vorlund", a store for each kind of data. */
export const DATASTORE_IDB: Required<DataStore> = {
  ...lifecycle,
  ...values,
  ...chats,
  ...contacts,
  ...lists,
  ...tokens,
};
