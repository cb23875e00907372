import { deleteDB, openDB } from 'idb';
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { ids, message } from '../../records/message.fixture.ts';
import { ChatCache } from './index.ts';
import { convertDbToMessage, databaseName, type ChatDbMessage } from './schema.ts';

/** As it lies on users' devices. */
const failedRow: ChatDbMessage = {
  accountId: 'a',
  messageId: 'local5f0c7f0e-2d55-4a4e-9d0b-0c8f6f1f7a11',
  conversationId: 'c',
  body: 'My only copy',
  contentType: 'text/plain',
  createdOn: '2020-03-01T08:00:00.000Z',
  modifiedOn: '2020-03-01T08:00:00.000Z',
  createdBy: 'ann',
  modifiedBy: 'ann',
  tag: '{"sendId":"b1f6c1de-6a0f-4a59-8f55-3f1f1c1a9e02"}',
  state: 'failed',
};

// Never ends if a test has left the cache open.
afterEach(() => deleteDB(databaseName));

function opened(): ChatCache {
  const cache = new ChatCache();
  cache.indexDbEnabled = true;
  void cache.openDb();
  return cache;
}

test('a conversation keeps its 40 newest messages, the oldest conversation goes, and unsent rows outlast both', async () => {
  const cache = opened();
  cache.conversationLimit = 1;
  await cache.putUnsentMessage(failedRow);
  await cache.addConversationToDb(
    'c',
    'a',
    Array.from({ length: 60 }, (_, at) => message(`m${59 - at}`, 59 - at)),
  );
  expect(await cache.getMessages('c', 'a')).toHaveLength(40);
  await cache.addMessageIfConversationExists(message('new', 100));
  await cache.addMessageIfConversationExists(message('old', 0));
  const rows = (await cache.getMessages('c', 'a'))!;
  expect([rows.length, rows[0]!.messageId, rows.at(-1)!.messageId]).toEqual([40, 'new', 'm21']);

  await cache.addConversationToDb('d', 'a', []);
  expect(await cache.addMessageIfConversationExists(message('later', 200))).toBe(false);
  expect([await cache.getMessages('c', 'a'), await cache.getUnsentMessages()]).toEqual([[], [failedRow]]);
});

test('conversations that come in the background leave the open one in the cache', async () => {
  const cache = opened();
  Object.assign(cache, { conversationLimit: 2, openedLast: 'c' });
  for (const id of ['c', 'd', 'e']) await cache.addConversationToDb(id, 'a', []);
  const isCached = async (id: string) => Boolean(await cache.getConversationFromDb(id, 'a'));
  expect(await Promise.all(['c', 'd', 'e'].map(isCached))).toEqual([true, false, true]);
});

test('a conversation that the list still has outlasts those that were cached after it', async () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  onTestFinished(() => void vi.useRealTimers());
  const cache = opened();
  cache.conversationLimit = 2;
  const steps = [
    () => cache.addConversationToDb('c', 'a', []),
    () => cache.addConversationToDb('d', 'a', []),
    () => cache.renewConversation('c', 'a'),
    () => cache.addConversationToDb('e', 'a', []),
  ];
  for (const [at, step] of steps.entries()) {
    vi.setSystemTime(at);
    await step();
  }
  expect(await Promise.all(['c', 'd', 'e'].map((id) => cache.renewConversation(id, 'a')))).toEqual([
    true,
    false,
    true,
  ]);
});

test('only the sender’s own copy confirms an unsent row, also in a conversation that isn’t cached', async () => {
  const cache = opened();
  await cache.putUnsentMessage(failedRow);
  await cache.addMessageIfConversationExists(message('his', 0, { tag: failedRow.tag }));
  expect(ids(await cache.getUnsentMessages())).toBe(failedRow.messageId);
  await cache.addMessageIfConversationExists(message('hers', 0, { tag: failedRow.tag, createdBy: 'ann' }));
  expect(await cache.getUnsentMessages()).toEqual([]);
});

test('an unsent file is stored as bytes where the browser stores no blobs', async () => {
  const put = vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementationOnce(() => {
    throw new DOMException('Error preparing Blob/File data', 'UnknownError');
  });
  onTestFinished(() => put.mockRestore());
  const cache = opened();
  await cache.putUnsentMessage({ ...failedRow, file: new Blob(['A photo']) });
  const [row] = (await cache.getUnsentMessages())!;
  expect(await convertDbToMessage(row!).wzCompChat_file!.text()).toBe('A photo');
});

test('a database of a higher version is read as it is', async () => {
  await opened().putUnsentMessage(failedRow);
  (await openDB(databaseName, 40)).close();
  const [row] = (await opened().getUnsentMessages())!;
  expect(convertDbToMessage(row!)).toMatchObject({ body: 'My only copy', wzCompChat_state: 'failed' });
});

test('one user is the logged-in one', async () => {
  const cache = opened();
  for (const name of ['Anna', 'Bob'])
    await cache.addUser({ accountId: 'a', principalId: name, displayName: name }, true);
  expect((await cache.getLoggedInUser())!.principalId).toBe('Bob');
  expect(await cache.searchUsers('an')).toMatchObject([{ principalId: 'Anna', isLoggedIn: 'false' }]);
});
