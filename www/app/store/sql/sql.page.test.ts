import { beforeEach, expect, test, vi } from 'vitest';
import { useSql, workers } from '../../../../dev/sql/sql.fixture.ts';
import { en } from '../../../lang/en.ts';
import { kivo } from '../../core/kivo.ts';
import { Locale } from '../../core/locale.ts';
import { LOG } from '../../core/log.ts';
import type { ContactFull } from '../contacts/types.ts';
import type { StoreName } from '../datastore.ts';
import { message, signIn } from '../store.fixture.ts';
import { resetCounters } from './counters.ts';
import { DATASTORE_WEBSQL as store } from './index.ts';
import { change, select, write } from './run.ts';

useSql();
// The host's console.
Object.assign(kivo, { log() {} });

beforeEach(() => {
  signIn('a.example', 'ann');
  return store.onStart(true);
});

/** The numbers that the next message and the next conversation get. */
async function nextNumbers(): Promise<unknown[]> {
  const next = message(crypto.randomUUID(), 1);
  await store.addChatMessage(next, []);
  return [next._seqno, (await store.addChatConversation({ participants: [] })).id];
}

test('the counters go on after a restart, and begin again with their tables', async () => {
  await nextNumbers();
  await change([['UPDATE chat_history SET seqno=41'], ['UPDATE chat_conversations SET id=7']]);
  // A new page has given out no numbers yet.
  resetCounters(['chat_history', 'chat_conversations']);
  await store.onStart();
  expect(await nextNumbers()).toEqual([42, 8]);
  await store.clean('call_history');
  expect(await nextNumbers()).toEqual([43, 9]);
  await store.clean('chat_history');
  expect(await nextNumbers()).toEqual([1, 10]);
  void store.clean();
  expect([await nextNumbers(), await nextNumbers()]).toEqual([
    [1, 1],
    [2, 2],
  ]);
});

test('a write that finds no room is tried once more, counted once, and logged without its text', async () => {
  const lines = vi.spyOn(LOG, 'e');
  const limit = (pages: number) => change([[`PRAGMA max_page_count=${pages}`]]);
  const large = (id: string) => message(id, 1, { message: 'confidential '.repeat(50_000) });
  await limit(1);
  await expect(store.addChatMessage(large('never'), [])).rejects.toHaveProperty('code', 4);
  const adding = store.addChatMessage(large('later'), []);
  // This statement's turn comes between the two attempts.
  await Promise.all([adding, limit(1_000_000)]);

  expect(await store.getChatMessages(1)).toMatchObject([{ _id: 'later', _seqno: 2 }]);
  const log = lines.mock.calls.join('\n');
  expect(log.match(/sql failed: INSERT INTO chat_history/g)).toHaveLength(3);
  expect(log).not.toContain('confidential');
  lines.mockRestore();
});

test('a continuation that throws leaves nothing behind, and the queue goes on', async () => {
  const failing = write((exec) =>
    exec([`INSERT INTO categories VALUES (1, 'Sales')`], () => {
      throw new Error('a slip');
    }),
  );
  const next = store.getCategories();
  await expect(failing).rejects.toThrow('a slip');
  expect(await next).toEqual([]);
  await expect(select(`INSERT INTO categories VALUES (1, 'Sales')`)).rejects.toThrow('changes nothing');
});

test('only a table of the schema is cleaned', async () => {
  await store.setValue(1, 0, 'kept');
  await expect(store.clean('shortcuts; DROP TABLE general_store' as StoreName)).rejects.toThrow('no such');
  await store.clean('whitelist_members' as StoreName);
  expect(await store.getValue(1)).toBe('kept');
});

test('a broken row is left out of a directory of many pieces', async () => {
  await store.updateContacts(Array.from({ length: 1001 }, (_, at) => ({ id: `c${at}` })));
  await change([[`UPDATE corp_contacts SET value='{broken' WHERE id='c500'`]]);
  const loaded: ContactFull[] = [];
  await store.loadContacts((contact) => loaded.push(contact));
  expect(new Set(loaded.map(({ id }) => id)).size).toBe(1000);
  expect(loaded).toHaveLength(1000);
});

test('an older table gets the columns that it lacks, and keeps its rows, also without types', async () => {
  await change([
    ['DROP TABLE chat_conversations'],
    ['CREATE TABLE chat_conversations (id, participants, corrId, roomIds)'],
    [`INSERT INTO chat_conversations VALUES (3, 'bob,eve', '', '[7]')`],
    ['DROP TABLE image_cache'],
    ['CREATE TABLE image_cache (hash, dataurl)'],
    [`INSERT INTO image_cache VALUES ('a', 'old'), ('b', 'old')`],
  ]);
  await store.onStart();
  await store.setCachedImage('b', 'new');
  expect(await store.getCachedImage('a')).toMatchObject({ dataUrl: 'old' });
  expect(await store.getCachedImage('b')).toEqual({ dataUrl: 'new', lastSaveTime: expect.any(Number) });
  expect(await store.getChatConversation(3)).toMatchObject({ participants: ['bob', 'eve'], roomIds: [7] });
  await store.removeConversation(3, true);
  expect(await store.getAllChatConversations()).toEqual([]);
});

// The last test in the file: nothing works after it.
test('a database that can’t be used any more says so', async () => {
  Object.assign(Locale, en);
  workers.at(-1)!.dispatchEvent(new ErrorEvent('error'));
  await expect(store.getValue(1)).rejects.toHaveProperty('code', 1);
  expect(document.body.textContent).toContain(en.S.DatabaseError);
});
