import { beforeEach, expect, test } from 'vitest';
import type { ContactFull, ContactLite } from '../contacts/types.ts';
import type { ChatMessage, VoicemailEntry } from '../datastore.ts';
import { DATASTORE_IDB as store } from './index.ts';
import { result } from './requests.ts';

beforeEach(() => store.onStart(true));

test('values are found by both numbers; a list shows them at their places', async () => {
  expect([await store.getValue(1), await store.getJSONValue(1), await store.getAllValues(1)]).toEqual([
    '',
    null,
    [],
  ]);
  await store.setValueArray(1, ['a', 'b', 'c']);
  await store.setValueArray(10, { 3: { name: 'three' }, 7: { name: 'seven' } });
  await store.setValueArray(1, ['x']);
  expect(await store.getAllValues(1)).toEqual(['x', 'b', 'c']);
  expect(await store.getAllValues(10, true, true)).toEqual({ 3: { name: 'three' }, 7: { name: 'seven' } });
  await store.removeAllValues(1);
  expect(await store.getAllValues(1)).toEqual([]);
  expect(await store.getValue(10, 7)).toEqual({ name: 'seven' });
});

const message = (_id: string, convId: number, more: Partial<ChatMessage> = {}): ChatMessage => ({
  _id,
  convId,
  from: 'ann',
  _messageType: 'msg',
  ...more,
});

test('chat messages keep their order, are refused twice, and sum up to conversations', async () => {
  for (const one of [message('a', 1), message('b', 2), message('c', 1, { _messageType: 'joined' })]) {
    await store.addChatMessage(one, ['ann', 'bob']);
  }
  await expect(store.addChatMessage(message('a', 1), [])).rejects.toHaveProperty('name', 'ConstraintError');
  expect((await store.getChatMessages(1)).map(({ _id }) => _id)).toEqual(['a', 'c']);
  expect(await store.getConversationsSummary()).toMatchObject({
    1: {
      numMessages: 2,
      numUnread: 1,
      isGroupChat: true,
      lastMessage: { _id: 'c' },
      lastChatMessage: { _id: 'a' },
    },
    2: { numMessages: 1, numUnread: 1, participants: ['ann', 'bob'] },
  });

  expect(await store.markChatsAsRead([message('a', 1)])).toMatchObject([{ _id: 'a', _read: true }]);
  expect(await store.markChatsAsRead([message('a', 1)])).toEqual([]);
  await expect(store.markChatsAsRead([message('x', 1), message('b', 2)])).rejects.toThrow('not stored');
  await store.updateChatMessageStatus(message('b', 2, { _deliveryStatus: 'READ' }));
  expect(await store.getChatMessages(2)).toMatchObject([{ _read: false, _deliveryStatus: 'READ' }]);

  await store.deleteChatMessage(message('b', 2));
  await expect(store.deleteChatMessage(message('b', 2))).rejects.toThrow('not stored');
  await store.removeConversation(1);
  expect(await store.getConversationsSummary()).toEqual({});
});

test('conversations are numbered and brought into the current form', async () => {
  const first = await store.addChatConversation({ participants: ['ann'], roomIds: [3, 7], latestRoomId: 7 });
  const second = await store.addChatConversation({ id: 9, participants: ['bob'], roomIds: [3, 7] });
  expect([first.id, second.id]).toEqual([1, 2]);
  expect(await store.getAllChatConversations()).toMatchObject([
    { roomIds: [7], latestRoomId: 7 },
    { roomIds: [3, 7], latestRoomId: 7 },
  ]);
  await store.removeConversation(1, true);
  expect(await store.getChatConversation(1)).toBeNull();
});

test('contacts come back ready, or to be made ready again', async () => {
  const full = (id: string, more?: Partial<ContactFull>): ContactFull => ({ id, firstName: id, ...more });
  const lite = (id: string, more?: Partial<ContactLite>) =>
    ({ id, unpublishedNumbers: [], ...more }) as unknown as ContactLite;
  const department = [{ attributeName: 'department', attributeValue: 'Sales' }];
  await store.updateContacts(
    [
      full('current', { accountAdditionalInfoList: { accountAdditionalInfo: department } }),
      full('old'),
      full('new', { ferrunGuid: 'g' }),
    ],
    [lite('current'), lite('old', { unpublishedNumbers: undefined }), lite('new')],
  );
  await store.updateContacts([full('bare')]);
  await store.updateContacts([{ value: full('row'), liteContact: lite('row') } as never], undefined, true);
  await store.updateLiteContacts([lite('row', { title: 'changed' }), lite('unknown')]);

  const [fulls, lites]: [ContactFull[], ContactLite[]] = [[], []];
  await store.loadContacts(
    (contact) => fulls.push(contact),
    (contact) => lites.push(contact),
  );
  expect(fulls.map(({ id }) => id)).toEqual(['bare', 'new', 'old']);
  expect(lites).toEqual([
    { id: 'current', unpublishedNumbers: [], departmentName: 'Sales' },
    { id: 'row', unpublishedNumbers: [], departmentName: '', title: 'changed' },
  ]);
  await store.clearContacts(true);
  await store.deleteContacts(['bare', 'new', 'old', 'current']);
  const left: ContactFull[] = [];
  await store.loadContacts((contact) => left.push(contact));
  expect(left).toEqual([full('row')]);
});

test('a list is replaced whole or not at all', async () => {
  const entry = (recordingID: unknown, receivedDate = 0) =>
    ({
      message: { recordingID, receivedDate: new Date(receivedDate).toISOString() },
      contact: null,
    }) as VoicemailEntry;
  await store.populateVoiceMails([entry('early', 1), entry('late', 2)]);
  await expect(store.populateVoiceMails([entry('new'), entry(null)])).rejects.toThrow();
  expect(await store.getVoiceMails()).toEqual([entry('late', 2), entry('early', 1)]);
  await store.populateVoiceMails([entry('new')]);
  expect(await store.getVoiceMails()).toEqual([entry('new')]);
});

test('pictures that nobody needs leave, and all of them when there are too many', async () => {
  for (const hash of ['a', 'b']) await store.setCachedImage(hash, 'data:,');
  await store.initCachedImages(new Set(['b', 'c']));
  expect(await store.getCachedImage('a')).toBeNull();
  expect(await store.getCachedImage('b')).toMatchObject({ dataUrl: 'data:,' });
  await Promise.all(Array.from({ length: 1000 }, (_, index) => store.setCachedImage(`${index}`, '')));
  await store.initCachedImages(new Set(['b']));
  expect(await store.getCachedImage('b')).toBeNull();
});

test('a presence request is marked as read once', async () => {
  await store.populateWhiteListRequests([{ contactLogin: 'bob', readFlag: 0, time: 1 }]);
  const marks = [];
  for (const login of ['bob', 'bob', 'nobody']) marks.push(await store.markWhiteListRequestAsRead(login));
  expect(marks).toEqual([true, false, false]);
});

test('tokens are sealed in the database, and a later removal is not overtaken', async () => {
  const token = { access_token: 'secret-1' };
  await store.addWZChatToken(token);
  await store.replaceDavavaToken(token);
  expect((await store.getWZChatData()).token).toEqual(token);
  expect(await store.getDavavaData()).toEqual({ token });
  const database = await result(indexedDB.open('vorlund'));
  for (const name of ['wz_conversations', 'davava_data']) {
    const rows = await result(database.transaction(name).objectStore(name).getAll());
    expect(JSON.stringify(rows)).toMatch(/^(?!.*secret).*sealed/);
  }
  database.close();
  void store.addWZChatToken(token);
  void store.deleteAllWZChatData();
  await store.addWZChatData({ conversationId: 'c1' });
  expect(Object.keys(await store.getWZChatData())).toEqual(['c1']);
});

test("an earlier version's rows come in, without what is stored already; each table's outcome is told", async () => {
  const waits = store.dbMigrationDeferred;
  await store.addChatMessage(message('a', 1), []);
  const rows = [message('a', 1), message('b', 1)].map((one, index) => ({
    seqno: index + 5,
    message: one,
    participants: [],
  }));
  store.onMigrationData(JSON.stringify(rows), 'chat_history');
  store.onMigrationData(JSON.stringify([{ id: 2, additionalId: 3, value: 'v' }]), 'general_store');
  store.onMigrationData('[broken', 'chat_conversations');
  await Promise.allSettled(Object.values(waits).map(({ promise }) => promise));
  expect(Object.values(waits).map(({ state }) => state)).toEqual(['rejected', 'fulfilled', 'fulfilled']);
  expect((await store.getChatMessages(1)).map(({ _id }) => _id)).toEqual(['a', 'b']);
  expect(await store.getValue(2, 3)).toBe('v');
});
