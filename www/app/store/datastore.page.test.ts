/*
 * Runs one set of tests against both back ends of the store, the object store and SQL, so that
 * either can serve the app. Where the two may differ, `either` picks the expected answer. Each of
 * these tests begins with a clean start for a signed-in user and works through the store's
 * interface; the raw rows are touched only to check what lies in the database or to plant rows
 * directly. A last test covers rows of an earlier form, in the object store alone.
 */
import { beforeEach, describe, expect, test } from 'vitest';
import { useSql } from '../../../dev/sql/sql.fixture.ts';
import { settings } from '../core/settings/tree.ts';
import type { ContactFull, ContactLite } from './contacts/types.ts';
import type { DataStore, StoreName, VoicemailEntry } from './datastore.ts';
import { DATASTORE_IDB } from './idb/index.ts';
import * as objects from './idb/rows.ts';
import { DATASTORE_WEBSQL } from './sql/index.ts';
import * as sqlRows from './sql/rows.ts';
import { message, signIn } from './store.fixture.ts';

useSql();

/** The back end's rows as they are stored, past its interface. */
interface Rows {
  all(name: StoreName): Promise<unknown[]>;
  putAll(name: StoreName, rows: Record<string, string>[]): Promise<void>;
}

const backEnds: [name: string, store: DataStore, rows: Rows][] = [
  ['the object store', DATASTORE_IDB, objects],
  ['SQL', DATASTORE_WEBSQL, sqlRows],
];

describe.each(backEnds)('%s', (_name, store, rows) => {
  /** The expected answer where the two back ends may differ. */
  const either = <A, B>(answers: { idb: A; sql: B }) => (store === DATASTORE_IDB ? answers.idb : answers.sql);
  // Turns a rejection into a value, so that a refusal can be compared like any answer, also where
  // only one back end refuses.
  const outcomeOf = (work: Promise<unknown>) =>
    work.then(
      () => 'done',
      () => 'refused',
    );

  // Signing in comes first, as the start compares the signed-in user with the owner of the stored
  // data. The returned promise makes the runner wait until the store is ready.
  beforeEach(() => {
    signIn('a.example', 'ann');
    return store.onStart(true);
  });

  test('values are found by both numbers; a list shows them at their places', async () => {
    expect([await store.getValue(1), await store.getJSONValue(1), await store.getAllValues(1)]).toEqual([
      '',
      null,
      [],
    ]);
    await store.setValueArray(1, ['a', 'b', 'c']);
    await store.setValueArray(10, { 3: { name: 'three' }, 7: { name: 'seven' } });
    await store.setValueArray(1, ['x']);
    // The second write covers place 0 only: the object store keeps 'b' and 'c' behind it, while
    // SQL replaces the list.
    expect(await store.getAllValues(1)).toEqual(either({ idb: ['x', 'b', 'c'], sql: ['x'] }));
    expect(await store.getAllValues(10, true, true)).toEqual({ 3: { name: 'three' }, 7: { name: 'seven' } });
    // Number 10 begins with the digit of 1: the last check shows that its values outlive the
    // removal.
    await store.removeAllValues(1);
    expect(await store.getAllValues(1)).toEqual([]);
    expect(await store.getJSONValue(10, 7)).toEqual({ name: 'seven' });
  });

  test('chat messages keep their order, are refused twice, and sum up to conversations', async () => {
    for (const one of [message('a', 1), message('b', 2), message('c', 1, { _messageType: 'joined' })]) {
      await store.addChatMessage(one, ['ann', 'bob']);
    }
    // Both writes are under way before either has ended; the one that was started first is stored,
    // the other is refused.
    const twice = [message('d', 3), message('d', 3)].map((each) => outcomeOf(store.addChatMessage(each, [])));
    expect(await Promise.all(twice)).toEqual(['done', 'refused']);
    await store.removeConversation(3);
    expect((await store.getChatMessages(1)).map(({ _id }) => _id)).toEqual(['a', 'c']);
    // The 'joined' message c is the last message and makes a group chat, but is neither unread nor
    // a chat text: of two messages only a is unread, and a stays `lastChatMessage`.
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
    const notStored = either({ idb: 'refused', sql: 'done' });
    // Message x was never stored. The object store refuses the call as a whole and b stays unread,
    // as `_read: false` below shows; SQL passes over x and marks b.
    expect(await outcomeOf(store.markChatsAsRead([message('x', 1), message('b', 2)]))).toBe(notStored);
    await store.updateChatMessageStatus(message('b', 2, { _deliveryStatus: 'READ' }));
    expect(await store.getChatMessages(2)).toMatchObject([
      { _read: either({ idb: false, sql: true }), _deliveryStatus: 'READ' },
    ]);

    await store.deleteChatMessage(message('b', 2));
    expect(await outcomeOf(store.deleteChatMessage(message('b', 2)))).toBe(notStored);
    await store.removeConversation(1);
    expect(await store.getConversationsSummary()).toEqual({});
  });

  test('conversations are numbered and brought into the current form', async () => {
    const first = await store.addChatConversation({
      participants: ['ann'],
      roomIds: [3, 7],
      latestRoomId: 7,
    });
    // The store gives out the numbers itself: the id 9 passed in is replaced by 2. With no
    // `latestRoomId`, the greatest room, 7, is filled in.
    const second = await store.addChatConversation({ id: 9, participants: ['bob'], roomIds: [3, 7] });
    expect([first.id, second.id]).toEqual([1, 2]);
    expect(await store.getAllChatConversations()).toMatchObject([
      { roomIds: either({ idb: [7], sql: [3, 7] }), latestRoomId: 7 },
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
    // One record for each outcome: 'current' lacks only the department, which is filled in from
    // the full record; 'old' has no list of private numbers; 'new' lacks the `ferrunGuid` that its
    // full record has. The last two must come back as full records.
    await store.updateContacts(
      [
        full('current', { accountAdditionalInfoList: { accountAdditionalInfo: department } }),
        full('old'),
        full('new', { ferrunGuid: 'g' }),
      ],
      [lite('current'), lite('old', { unpublishedNumbers: undefined }), lite('new')],
    );
    await store.updateContacts([full('bare')]);
    // This ready row has no id of its own, so the store has to take it from the records in it.
    await store.updateContacts([{ value: full('row'), liteContact: lite('row') } as never], undefined, true);
    await store.updateLiteContacts([lite('row', { title: 'changed' }), lite('unknown')]);

    // Until the settings say that all contacts have lite records, SQL hands out none.
    let early = 0;
    await store.loadContacts(
      () => {},
      () => early++,
    );
    expect(early).toBe(either({ idb: 2, sql: 0 }));

    settings.databaseVersions = { corp_contacts: 2 };
    const [fulls, lites]: [ContactFull[], ContactLite[]] = [[], []];
    await store.loadContacts(
      (contact) => fulls.push(contact),
      (contact) => lites.push(contact),
    );
    expect(fulls.map(({ id }) => id).sort()).toEqual(['bare', 'new', 'old']);
    expect(lites).toEqual([
      { id: 'current', unpublishedNumbers: [], departmentName: 'Sales' },
      { id: 'row', unpublishedNumbers: [], departmentName: '', title: 'changed' },
    ]);
    const found: unknown[] = [];
    // Given one callback, `loadContact` hands out the full record even of 'row', whose lite record
    // is current.
    for (const id of ['bare', 'row']) await store.loadContact(id, (contact) => found.push(contact));
    expect(found).toEqual([full('bare'), full('row')]);
    await store.clearContacts(true);
    await store.deleteContacts(['bare', 'new', 'old', 'current']);
    const left: ContactFull[] = [];
    await store.loadContacts((contact) => left.push(contact));
    expect(left).toEqual([full('row')]);
  });

  test.each([800, 1001])('each of %i contacts is read once', async (count) => {
    const ids = Array.from({ length: count }, (_, number) => `c${number}`);
    await store.updateContacts(ids.map((id) => ({ id })));
    const read: string[] = [];
    await store.loadContacts(({ id }) => read.push(id));
    // A contact read twice or left out would make the lists differ. Both are sorted as text, c10
    // before c2, so the order of reading does not matter.
    expect(read.sort()).toEqual(ids.sort());
  });

  test('a list is replaced whole or not at all', async () => {
    const entry = (recordingID: unknown, receivedDate = 0) =>
      ({
        message: { recordingID, receivedDate: new Date(receivedDate).toISOString() },
        contact: null,
      }) as VoicemailEntry;
    await store.populateVoiceMails([entry('early', 1), entry('late', 2)]);
    // The entry without a `recordingID` makes the whole write fail. The valid one before it must
    // not stay either, and the earlier list must still be there, latest first.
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
    // With 'b' these make 1001 pictures. That is too many, so the next call drops even 'b', which
    // is needed.
    await rows.putAll(
      'image_cache',
      Array.from({ length: 1000 }, (_, index) => ({ hash: `${index}` })),
    );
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
    for (const name of ['wz_conversations', 'davava_data'] as const) {
      // The look-ahead at the start bars 'secret' from the whole text, and the rest demands
      // 'sealed', so a row stored open fails on either count.
      expect(JSON.stringify(await rows.all(name))).toMatch(/^(?!.*secret).*sealed/);
    }
    // Neither call is awaited. If the token were stored after the removal that was asked for
    // later, 'token' would show up among the keys.
    void store.addWZChatToken(token);
    void store.deleteAllWZChatData();
    await store.addWZChatData({ conversationId: 'c1' });
    expect(Object.keys(await store.getWZChatData())).toEqual(['c1']);
  });

  test('what looks like SQL, or like a prototype, comes back as it went in', async () => {
    const odd = `'); DROP TABLE general_store; -- " \0 after 🦊`;
    await store.setValue(1, 0, odd);
    await store.setValueArray(2, [5, '5', '007', 0.1]);
    // `JSON.parse` makes `__proto__` a key of the object itself; written as a literal, it would
    // set the prototype and no key would be there to compare.
    await store.setValue(3, 0, JSON.parse('{"__proto__":{"odd":1}}'));
    for (const conversationId of [odd, '__proto__']) await store.addWZChatData({ conversationId });
    expect([await store.getValue(1), await store.getAllValues(2)]).toEqual([odd, [5, '5', '007', 0.1]]);
    expect(Object.keys(await store.getJSONValue(3))).toEqual(['__proto__']);
    expect(Object.keys(await store.getWZChatData())).toEqual([odd, '__proto__']);
  });

  test('a second write takes the place of the first', async () => {
    for (const time of [1, 2]) {
      await store.populateGroupMembers(7, [`c${time}`]);
      await store.addWZChatToken({ time });
      await store.populateWhiteListRequests([{ contactLogin: 'bob', readFlag: 0, time }]);
      await store.replacePspClaim(time);
    }
    expect([await store.getGroupMembers(7), await store.getGroupMembers(8)]).toEqual([['c2'], []]);
    expect(await store.getWZChatData()).toEqual({ token: { time: 2 } });
    expect(await store.getWhiteListRequests()).toEqual([{ contactLogin: 'bob', readFlag: 0, time: 2 }]);
    expect(await store.getPspData()).toEqual({ claim: 2 });
  });

  test('of two messages with the same id, only the sender’s own changes or goes', async () => {
    // Both stand for message 1, but bob's is stored as '1:bob'. Had the failed status or the
    // removal reached his, it would show FAILED or be gone.
    const [anns, bobs] = [message('1', 1), message('1:bob', 1, { messageId: '1', from: 'bob' })];
    for (const each of [anns, bobs]) await store.addChatMessage(each, []);
    await store.updateChatMessageStatus({ ...anns, _deliveryStatus: 'FAILED' });
    await store.deleteChatMessage(anns);
    expect(await store.getChatMessages(1)).toMatchObject([{ from: 'bob', _deliveryStatus: 'SENT' }]);
    expect([await store.getChatMessage('1'), await store.getChatMessage('1:bob')]).toEqual([null, bobs]);
  });

  test.each([
    ['the same user', 'a.example', 'Ann@a.example', false, 'kept'],
    ['a clean start', 'a.example', 'ann', true, ''],
    ['another user', 'a.example', 'bob', false, ''],
    ['another server', 'b.example', 'ann', false, ''],
    ['the same user by another name', 'a.example', 'a.lee', false, 'kept', 'c1'],
    ['the ann of another company', 'a.example', 'ann@other', false, '', 'c2'],
  ])('%s finds the right data', async (_case, server, user, clean, expected, id = '') => {
    // Only the cases that name an id give the first user one; there it decides over the name, so
    // a.lee with c1 keeps the data and ann@other with c2 does not.
    signIn('a.example', 'ann', id && 'c1');
    await store.onStart();
    await store.setValue(4, 0, 'kept');
    await store.updateDeviceContacts([{ id: 'private' }]);
    expect(await store.owner()).toMatchObject({ server: 'a.example', user: 'ann' });

    signIn(server, user, id);
    const start = store.onStart(clean);
    // Asked for while the start is still running. The write has to wait for it, or clearing
    // another user's data could take the new value too.
    const early = store.getInitPromise().then(() => store.setValue(9, 0, 'early'));
    await start;

    expect(await store.getValue(4)).toBe(expected);
    expect(await rows.all('device_contacts')).toHaveLength(expected ? 1 : 0);
    await early;
    expect(await store.getValue(9)).toBe('early');
  });
});

test('the object store reads contacts of earlier versions, whose two records are one row', async () => {
  signIn('a.example', 'ann');
  await DATASTORE_IDB.onStart(true);
  const value = { id: 'c1', firstName: 'Bob' };
  const liteContact = { id: 'c1', departmentName: 'Sales', unpublishedNumbers: [] } as unknown as ContactLite;
  await objects.putAll('corp_contacts', [{ id: 'c1', value, liteContact }]);
  const read = async () => {
    const seen: unknown[] = [];
    // One callback serves for both kinds: `loadContacts` gives the lite record, as it is current,
    // then `loadContact` the full one.
    const see = (contact: unknown) => seen.push(contact);
    await DATASTORE_IDB.loadContacts(see, see);
    await DATASTORE_IDB.loadContact('c1', see);
    return seen;
  };
  expect(await read()).toEqual([liteContact, value]);
  const renamed = { ...value, firstName: 'Rob' };
  await DATASTORE_IDB.updateContacts([renamed], [{ ...liteContact, ferrunGuid: 'g', pni: '7' }]);
  // This lite record lacks both fields just stored: `ferrunGuid` is kept, while `pni` goes.
  await DATASTORE_IDB.updateLiteContacts([liteContact]);
  expect(await read()).toEqual([{ ...liteContact, ferrunGuid: 'g' }, renamed]);
  // Another window may still run an earlier version.
  await objects.putAll('corp_contacts', [{ id: 'c1', value, liteContact }]);
  // The row in the old form, written last, counts again in place of the newer records.
  expect(await read()).toEqual([liteContact, value]);
  // Removal has to take the contact in both forms, or an older copy would come back.
  await DATASTORE_IDB.deleteContacts(['c1']);
  expect(await read()).toEqual([]);
});
