import { Subject } from 'rxjs';
import { expect, test } from 'vitest';
import { Directory } from './directory.ts';
import { t } from './texts.ts';

interface Row {
  principalId: string;
  displayName: string;
}

test('a user without a name is stored without the translated word for that', async () => {
  const rows: Row[] = [];
  const found = { _embedded: { items: [{ userId: 'bob', name: 'Bob Hale' }] } };
  const news = new Subject();
  const hub = {
    getUser$: news,
    usersChanged$: news,
    contactsChanged$: news,
    isOffline: () => false,
    admin: { getUsers: async () => found, getEntities: async () => ({}) },
  };
  const session = { whenSignedIn: async () => {}, accountId: 'a', userId: 'me' };
  const cache = { addUser: async (row: Row) => void rows.push(row) };
  const open = () => new Directory(hub as never, session as never, cache as never);

  const directory = open();
  await directory.getPrincipals(['BOB', 'nobody@uc.test']);
  expect(directory.getDisplayName('BOB')).toBe('Bob Hale');
  expect(rows.map((row) => [row.principalId, row.displayName])).toEqual([
    ['bob', 'Bob Hale'],
    ['nobody@uc.test', ''],
  ]);
  const next = open();
  for (const { principalId, displayName } of rows) next.setCacheValues(principalId, displayName);
  expect([...next.displayNames.values()]).toEqual(['Bob Hale', t('wz_chat.unknownUser')]);
  expect([...next.unnamed]).toEqual(['nobody@uc.test']);
});
