import { LOG } from '../../core/log.ts';
import type {
  CachedImage,
  ChannelCategory,
  ChannelEntry,
  ListStore,
  PresenceRequest,
  ShortcutEntry,
  StoreName,
  VoicemailEntry,
} from '../datastore.ts';
import { pspStore } from '../token-store.ts';
import { imagesToDrop, orders } from '../rules.ts';
import { result } from './requests.ts';
import { all, empty, keyedRows, one, put, putAll, remove, replaceAll } from './rows.ts';
import { change, read, write } from './run.ts';
import { valueKey } from './values.ts';

export const lists: ListStore = {
  populateCallHistory: (type, calls) => put('call_history', calls, type),
  async getAllCallHistory() {
    const [types, calls] = await read('call_history', (rows) =>
      Promise.all([result(rows.getAllKeys()), result(rows.getAll())]),
    );
    return Object.fromEntries(types.map((type, index) => [type, calls[index]]));
  },
  clearCallHistory: () => empty('call_history'),

  getVoiceMails: () => sorted<VoicemailEntry>('voicemails', 'Voicemail messages', orders.voicemails),
  populateVoiceMails: (entries) => replaceAll('voicemails', entries),
  removeFromVoiceMails: (recordingId) => remove('voicemails', [recordingId]),
  clearVoiceMails: () => empty('voicemails'),
  updateVMMessage: (_recordingId, entry) => put('voicemails', entry),

  getGroupMembers: async (groupId) =>
    (await one<{ value: string[] }>('group_members', valueKey(groupId)))?.value ?? [],
  populateGroupMembers: (groupId, members) =>
    put('group_members', { additional: 0, value: members }, valueKey(groupId)),
  deleteGroupMembers: (groupId) => remove('group_members', [valueKey(groupId)]),
  clearAllGroupMembers: () => empty('group_members'),

  getCachedImage: async (hash) => (await one<CachedImage>('image_cache', hash)) ?? null,
  setCachedImage: (hash, dataUrl) => put('image_cache', { hash, dataUrl, lastSaveTime: Date.now() }),
  deleteCachedImage: (hash) => remove('image_cache', [hash]),
  clearCachedImages: () => empty('image_cache'),
  initCachedImages: (keep) =>
    change('image_cache', async (images) => {
      const hashes = (await result(images.getAllKeys())) as string[];
      for (const hash of imagesToDrop(hashes, keep)) images.delete(hash);
    }),

  populateShortcuts: (entries) => replaceAll('shortcuts', entries),
  getShortcuts: () => sorted<ShortcutEntry>('shortcuts', 'Shortcuts', orders.shortcuts),
  clearShortcuts: () => empty('shortcuts'),

  populateChannels: (channels) =>
    replaceAll(
      'channels',
      channels.map(({ category, binder }) => ({ id: binder.id, category, binder })),
    ),
  async getChannels() {
    const channels = await sorted<ChannelEntry>('channels', 'Channels', orders.channels);
    return channels.map(({ category, binder }) => ({ category, binder }));
  },
  clearChannels: () => empty('channels'),
  populateCategories: (categories) => replaceAll('categories', categories),
  getCategories: () => sorted<ChannelCategory>('categories', 'Categories', orders.categories),
  clearCategories: () => empty('categories'),

  ...pspStore(keyedRows),

  getWhiteListRequests: () => all<PresenceRequest>('whiteList_members'),
  populateWhiteListRequests: (requests) =>
    putAll(
      'whiteList_members',
      requests.map(({ contactLogin, readFlag, time }) => ({ contactLogin, readFlag, time })),
    ),
  markWhiteListRequestAsRead: (login) =>
    write('whiteList_members', async (rows) => {
      const request = await result<PresenceRequest | undefined>(rows.get(login));
      if (!request || request.readFlag) return false;
      rows.put({ ...request, readFlag: 1 });
      return true;
    }),
  clearWhiteListRequests: () => empty('whiteList_members'),
};

async function sorted<Row>(name: StoreName, what: string, compare: (a: Row, b: Row) => number) {
  const rows = await all<Row>(name);
  LOG.d('IndexedDB', `${rows.length} ${what} retrieved from database`);
  return rows.sort(compare);
}
