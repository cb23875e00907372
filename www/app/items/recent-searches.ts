import { CALL_LOGS, type CallLogItem } from '../calls/history/index.ts';
import { LOG } from '../core/log.ts';
import { nullFunc } from '../core/namespace.ts';
import { IS_DESKTOP_CLIENT } from '../core/platform.ts';
import { CONTACTS } from '../store/contacts/index.ts';
import type { ContactLite } from '../store/contacts/types.ts';
import { STORAGE } from '../store/storage.ts';

const TAG = 'search';
const MOST = 100;

interface RecentSearch {
  type: string | number;
  id: string;
}

export type Recent =
  | { type: 'contact'; contact: ContactLite }
  | { type: 'call'; call: CallLogItem }
  | { type: 'number'; number: string };

interface Chosen {
  id?: string;
  isExternal?: boolean;
  sessionUuid?: string;
  number?: string;
}

/** The recent searches, newest first; undefined until they are read. They may hold what other versions have written. */
let list: Promise<RecentSearch[]> | undefined;

/** What the user has chosen in the search, and the text that is searched for now. */
export const SEARCHES = {
  types: { CONTACT: 'contact', CALL: 'call', NUMBER: 'number' } as const,
  CURRENT_QUERY: '',

  /** `clean` deletes the searches, for another user or another server. */
  async onStart(clean = false): Promise<void> {
    list = undefined;
    if (clean) await SEARCHES.clear();
  },

  getQuery: (): Promise<string> => STORAGE.getSearchLastQuery(),
  setQuery: (text: string): Promise<void> => STORAGE.setSearchLastQuery(text),
  clearQuery(): Promise<void> {
    LOG.d(TAG, 'clearQuery() - Clearing global search query');
    SEARCHES.CURRENT_QUERY = '';
    return STORAGE.clearSearchLastQuery();
  },
  /** The text by which pages filter their lists: on desktops the pages behind the search follow it. */
  getFilterQuery: (): string => (IS_DESKTOP_CLIENT ? SEARCHES.CURRENT_QUERY : ''),

  get: async (): Promise<Recent[]> => (await getList()).flatMap((entry) => resolve(entry) ?? []),
  add,
  async clear(): Promise<void> {
    list = Promise.resolve([]);
    await Promise.all([STORAGE.clearOldSearches(), STORAGE.clearSearches(), STORAGE.clearSearchLastQuery()]);
  },
};

const getList = () => (list ??= read());

async function read(): Promise<RecentSearch[]> {
  const [stored, legacy] = await Promise.all([STORAGE.getSearches(), STORAGE.getOldSearches()]).catch(() => {
    LOG.w(TAG, 'getList() failed to retrieve the last searches from storage');
    return [[], []];
  });
  if (legacy.length === 0) return stored;
  const entries = stored.length > 0 ? stored : legacy.map(convert);
  if (entries !== stored)
    LOG.i(TAG, 'transformList() - Legacy search list format detected, re-saving list in new format');
  await STORAGE.setSearches(entries)
    .then(() => STORAGE.clearOldSearches())
    .catch(nullFunc);
  return entries;
}

/** Makes an entry from a bare id, as earlier versions stored them. One that stands for nothing stays as it is. */
function convert(id: string): RecentSearch {
  const known = ['contact', 'call'].map((type) => ({ type, id })).find(resolve);
  return known ?? (id as unknown as RecentSearch);
}

function resolve(entry: RecentSearch | null): Recent | undefined {
  if (typeof entry?.id !== 'string') return undefined;
  const { type, id } = entry;
  const contact = type === 'contact' && CONTACTS.getContactById(id);
  if (contact) return { type: 'contact', contact };
  const call = type === 'call' && CALL_LOGS.getCallById(id);
  if (call) return { type: 'call', call };
  return type === 'number' ? { type, number: id } : undefined;
}

/** Keeps a search. Rejects for what couldn't be found again, such as somebody of another company. */
async function add(type: Recent['type'], item?: Chosen | null): Promise<void> {
  const id = { contact: item?.isExternal ? '' : item?.id, call: item?.sessionUuid, number: item?.number }[
    type
  ];
  if (!id) throw new Error(`This ${type} can't be kept as a recent search`);
  const earlier = getList();
  list = earlier.then((entries) => withFirst(entries, { type, id }));
  const [before, after] = await Promise.all([earlier, list]);
  if (after !== before) await STORAGE.setSearches(after);
}

function withFirst(entries: RecentSearch[], entry: RecentSearch): RecentSearch[] {
  if (entries[0]?.type === entry.type && entries[0].id === entry.id) return entries;
  return [entry, ...entries.filter((other) => other?.id !== entry.id)].slice(0, MOST);
}
