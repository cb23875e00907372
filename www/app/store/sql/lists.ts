import { LOG } from '../../core/log.ts';
import type { CallEntry, ChannelCategory, ListStore, PresenceRequest, VoicemailEntry } from '../datastore.ts';
import { pspStore } from '../token-store.ts';
import { imagesToDrop, orders } from '../rules.ts';
import {
  all,
  asKey,
  deletion,
  empty,
  keyedRows,
  one,
  parsedRecord,
  putAll,
  remove,
  replaceAll,
} from './rows.ts';
import { change, TAG, write } from './run.ts';

export const lists: ListStore = {
  populateCallHistory: async (type, calls) =>
    putAll('call_history', [{ type, message: JSON.stringify(calls) }]),
  async getAllCallHistory() {
    const rows = await all('call_history');
    const byType = rows.flatMap(({ type, message }) => callsIn(type, message).map((calls) => [type, calls]));
    return Object.fromEntries(byType);
  },
  clearCallHistory: () => empty('call_history'),

  async getVoiceMails() {
    const rows = await all('voicemails');
    const entries = rows.flatMap(({ message }) => parsedRecord<VoicemailEntry>('voicemails', message));
    return entries.sort(orders.voicemails);
  },
  async populateVoiceMails(entries) {
    const rows = entries.map((entry) => ({
      recordingId: entry.message.recordingID,
      message: JSON.stringify(entry),
    }));
    await replaceAll('voicemails', rows);
  },
  removeFromVoiceMails: (recordingId) => remove('voicemails', [recordingId]),
  clearVoiceMails: () => empty('voicemails'),
  updateVMMessage: async (recordingId, entry) =>
    change([
      ['UPDATE voicemails SET message=? WHERE recordingId=?', JSON.stringify(entry), asKey(recordingId)],
    ]),

  async getGroupMembers(groupId) {
    const members: string | undefined = (await one('group_members', groupId))?.contacts;
    return members ? members.split(',') : [];
  },
  populateGroupMembers: (groupId, members) =>
    putAll('group_members', [{ groupId, contacts: members.join() }]),
  deleteGroupMembers: (groupId) => remove('group_members', [groupId]),
  clearAllGroupMembers: () => empty('group_members'),

  async getCachedImage(hash) {
    const row = await one('image_cache', hash);
    return row ? { dataUrl: row.dataurl, lastSaveTime: row.lastsavetime } : null;
  },
  setCachedImage: (hash, dataurl) => putAll('image_cache', [{ hash, dataurl, lastsavetime: Date.now() }]),
  deleteCachedImage: (hash) => remove('image_cache', [hash]),
  clearCachedImages: () => empty('image_cache'),
  initCachedImages: (keep) =>
    write((exec) =>
      exec(['SELECT hash FROM image_cache'], (rows) => {
        const hashes: string[] = rows.map(({ hash }) => hash);
        for (const hash of imagesToDrop(hashes, keep)) exec(deletion('image_cache', hash));
      }),
    ),

  populateShortcuts: async (entries) => keyedRows.replaceAll('shortcuts', entries),
  getShortcuts: async () =>
    (await keyedRows.all('shortcuts')).filter(({ value }) => value).sort(orders.shortcuts),
  clearShortcuts: () => empty('shortcuts'),

  async populateChannels(channels) {
    const rows = channels.map(({ category, binder }) => ({
      id: binder.id,
      category,
      binder: JSON.stringify(binder),
    }));
    await replaceAll('channels', rows);
  },
  async getChannels() {
    const rows = await all('channels');
    const channels = rows.flatMap(({ category, binder: text }) =>
      parsedRecord('channels', text).map((binder) => ({ category, binder })),
    );
    return channels.sort(orders.channels);
  },
  clearChannels: () => empty('channels'),
  populateCategories: (categories) =>
    replaceAll(
      'categories',
      categories.map(({ id, name }) => ({ id, name })),
    ),
  getCategories: async () => ((await all('categories')) as ChannelCategory[]).sort(orders.categories),
  clearCategories: () => empty('categories'),

  ...pspStore(keyedRows),

  async getWhiteListRequests() {
    const requests = (await all('whiteList_members')) as PresenceRequest[];
    return requests[0]?.contactLogin ? requests : [];
  },
  populateWhiteListRequests: (requests) =>
    putAll(
      'whiteList_members',
      requests.map((request) => ({ ...request })),
    ),
  async markWhiteListRequestAsRead(login) {
    const sql = 'UPDATE whitelist_members SET readFlag=1 WHERE contactLogin=? AND readFlag=0';
    let wasUnread = false;
    await write((exec) => exec([sql, login], (_, changed) => (wasUnread = changed > 0)));
    return wasUnread;
  },
  clearWhiteListRequests: () => empty('whiteList_members'),
};

/** The calls of a stored list. Gives nothing for a list without calls, nor for what is no list. */
function callsIn(type: string, text: string): CallEntry[][] {
  const [calls] = parsedRecord<unknown>('call_history', text);
  if (Array.isArray(calls)) return calls.length ? [calls] : [];
  LOG.e(TAG, `getAllCallHistory() something went wrong. please factory reset your client. ${type}`);
  return [];
}
