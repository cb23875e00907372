import { roof } from '../../core/roof.ts';
import { kivo } from '../../core/kivo.ts';
import { LOG } from '../../core/log.ts';
import { _getId } from '../../core/utils/enums.ts';
import { stringifyError } from '../../core/utils/records.ts';
import { thenCheckHasList } from '../errors.ts';
import { zamPassword, zamServer, zamUser } from '../settings/account.ts';
import { define, inPath, refuse, type Identified } from './define.ts';

/** For more contacts than this, a failure's log line gives only their number. */
const MAX_IDS_LOGGED = 50;

const KEY_STORE = '/kvt/rest/api/v1/keystore';

interface KeyStoreRecord {
  key: string;
  value: string;
}

/** The company's directory, the user's groups of contacts, locations, and what the server keeps for the user. */
export const directoryOperations = define({
  /** Without a time stamp, everybody counts as changed. */
  getChangedContacts: (timeStamp?: string, lowPriority?: boolean) => ({
    class: 'SynchronizeContacts',
    method: 'synchronizeDirectoryContacts',
    req: timeStamp ? { timeStamp } : {},
    counter: 'SyncContacts',
    lowPriority,
    failure: ['contacts', 'Failed to synchronize directory contacts!'],
  }),
  getContacts: (ids: readonly string[], lowPriority?: boolean) => {
    if (typeof ids?.[0] !== 'string' || !ids[0]) {
      return refuse('contacts', `Failed to get directory contacts. Invalid IDs! ${ids?.join(',') ?? ''}`);
    }
    if (roof.Ferrun.is_clientoffline()) {
      return refuse('contacts', 'Can not get directory contacts due to network not available ');
    }
    const shown = ids.length > MAX_IDS_LOGGED ? `${ids.length} IDs` : JSON.stringify(ids);
    return {
      class: 'GetDirectoryContacts',
      req: { contactIds: { contactId: ids } },
      counter: 'GetContacts',
      lowPriority,
      failure: ['contacts', `Failed to get directory contacts! IDs: ${shown}`],
    };
  },
  /** The whole directory as one encrypted file. */
  getContactsFile: (
    timeStamp?: string,
    lowPriority?: boolean,
    server = zamServer(),
    user = zamUser(true),
    pass = zamPassword(),
  ) => ({
    class: 'GetDirectoryContactFile',
    req: timeStamp ? { timeStamp } : {},
    counter: 'GetContactsFile',
    lowPriority,
    server,
    user,
    pass,
    failure: ['contacts', 'Failed to obtain directory contacts file url!'],
  }),
  getExternalContacts: (text: string) => ({
    path: `/kvt/rest/api/v1/contact/external?searchContact=${encodeURIComponent(text)}`,
    counter: 'ExternalContacts',
    failure: ['contacts', 'Failed to get external directory contacts!'],
  }),

  getGroupsList: {
    class: 'GetCorpContactGroups',
    counter: 'GetGrpList',
    failure: ['contacts', 'Failed to get groups list'],
  },
  addContactGroup: (corpContactGroup: object) => ({
    class: 'AddCorpContactGroup',
    req: { corpContactGroup },
    counter: 'AddGrp',
    failure: ['contacts', 'Failed to add contact group'],
  }),
  editContactGroup: (corpContactGroup: { id?: unknown }) => ({
    class: 'EditCorpContactGroup',
    sets: `group ${corpContactGroup.id}`,
    req: { corpContactGroup },
    counter: 'EditGrp',
    failure: ['contacts', 'Failed to edit contact group'],
  }),
  removeContactGroup: (group: Identified) => ({
    class: 'RemoveCorpContactGroup',
    req: { corpGroupId: _getId(group) },
    counter: 'RemoveGrp',
    failure: ['contacts', 'Failed to remove contact group'],
  }),

  getGroupMembers: (group: Identified) => ({
    class: 'GetCorpContactGroupMembers',
    req: { corpGroupId: _getId(group) },
    counter: 'GetGrpMem',
    debug: ['comms', `[PERF] ${sent('Get Group members', _getId(group))}`],
    failure: ['comms', "Server request to 'get group members' failed"],
  }),
  editGroupMembers: (
    group: Identified,
    addMembers: readonly string[] = [],
    removeMembers: readonly string[] = [],
  ) => ({
    class: 'EditCorpContactGroupMembership',
    req: {
      corpGroupId: _getId(group),
      addMembers: { corpContactGroupMember: addMembers.map((id) => ({ id })) },
      removeMembers: { corpContactGroupMember: removeMembers.map((id) => ({ id })) },
    },
    counter: 'EditGrpMem',
    debug: onConsole(sent('Edit Group members', _getId(group))),
    failure: ['comms', "Server request to 'edit group members' failed"],
  }),
  addGroupMember: (group: Identified, id: string) => ({
    class: 'AddCorpContactGroupMember',
    req: { corpGroupId: _getId(group), corpContactGroupMember: { id } },
    counter: 'AddGrpMem',
    debug: onConsole(sent('Add Group member', _getId(group), id)),
    failure: ['comms', "Server request to 'add group member' failed"],
  }),
  removeGroupMember: (group: Identified, id: string) => ({
    class: 'RemoveCorpContactGroupMember',
    req: { corpGroupId: _getId(group), corpContactGroupMember: { id } },
    counter: 'RemoveGrpMem',
    debug: onConsole(sent('Remove Group member', _getId(group), id)),
    failure: ['comms', "Server request to 'delete group member' failed"],
  }),

  getCorporateLocations: {
    class: 'GetCorporateLocations',
    counter: 'GetCorpLocations',
    result: thenCheckHasList('corporateLocation'),
    failure: ['settings', 'Failed to get corporate location list'],
  },
  addCorporateLocation: (corporateLocation: { id?: number }) => ({
    class: 'AddCorporateLocation',
    req: { corporateLocation: Object.assign(corporateLocation, { id: 0 }) },
    counter: 'AddCorpLocation',
    failure: ['settings', 'Failed to add corporate location'],
  }),
  editCorporateLocation: (corporateLocation: object) => ({
    class: 'EditCorporateLocation',
    req: { corporateLocation },
    counter: 'EditCorpLocation',
    failure: ['settings', 'Failed to edit corporate location'],
  }),
  removeCorporateLocation: (location: Identified) => ({
    class: 'RemoveCorporateLocation',
    req: { corporateLocationId: _getId(location) },
    counter: 'RemoveCorpLocation',
    failure: ['settings', 'Failed to remove corporate location'],
  }),

  updateKeyStore: (key: string, value: string) => ({
    path: KEY_STORE,
    method: 'PUT',
    body: { key, value },
    failure: ['Key Store', 'Failed to update data to key store.'],
  }),
  updateKeyStoreList: (records: readonly KeyStoreRecord[]) => ({
    path: `${KEY_STORE}/list`,
    method: 'PUT',
    body: records,
    failure: ['Key Store', 'Failed to update data to key store.'],
  }),
  getAllKeyStore: {
    path: KEY_STORE,
    failure: ['Key Store', 'Failed to fetch all keystores'],
  },
  getKeyStore: (key: string) => ({
    path: `${KEY_STORE}/${inPath(key)}`,
    failure: (error: unknown) => LOG.e('Key Store', `Failed to fetch keystore: ${stringifyError(error)}`),
  }),
  getKeyStoreBinary: (key: string) => ({
    path: `${KEY_STORE}/binary/${inPath(key)}`,
    failure: ['Key Store', `Failed to fetch binary keystore of${key}`],
  }),
  setKeyStore: (key: string, value: string) => ({
    path: `${KEY_STORE}/`,
    method: 'POST',
    body: { key, value },
    failure: ['Key Store', 'Failed to add data to keystore'],
  }),
  deleteKeyStore: (key: string) => ({
    path: `${KEY_STORE}/${inPath(key)}`,
    method: 'DELETE',
    failure: ['Key Store', `Failed to delete key store for ${key}`],
  }),
  deleteAllKeyStore: {
    path: `${KEY_STORE}/`,
    method: 'DELETE',
    failure: ['Key Store', 'Failed to delete all key stores'],
  },
});

function sent(request: string, group: number, contact?: string): string {
  const subject = contact === undefined ? '' : ` and contact id ${contact}`;
  return `Server request sent to '${request}' for group Id ${group}${subject} at ${new Date()}`;
}

/** A line for the log that is also written to the shell's console. */
function onConsole(line: string): [tag: string, text: string] {
  kivo.log(line);
  return ['comms', line];
}
