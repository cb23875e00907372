import { expect, test, vi } from 'vitest';
import { Deferred } from '../../core/deferred.ts';
import { SERVICES } from '../../server/services/index.ts';
import { useDatastore } from '../datastore.ts';
import { GROUPS } from './index.ts';
import { groupsIn, membersIn } from './replies.ts';
import { GroupTable } from './table.ts';

const [team, lunch] = [
  { id: 7, name: 'Team' },
  { id: 8, name: 'Lunch' },
];
const hidden = { id: 9, name: 'Logins', type: 'LOGIN_NOTIFY' };

test.each<[string, (table: GroupTable) => unknown, string, string[]]>([
  [
    'a new list keeps the members',
    (table) => table.updateGroupList([lunch, hidden, team]),
    'Lunch:? Team:a,b',
    ['list'],
  ],
  [
    'a new name keeps place and members',
    (table) => table.updateGroup({ id: 7, name: 'Crew' }),
    'Crew:a,b Lunch:?',
    ['group'],
  ],
  [
    'a new group comes last',
    (table) => table.updateGroup({ id: 1, name: 'New' }),
    'Team:a,b Lunch:? New:?',
    ['group'],
  ],
  ['a group for logins is none', (table) => table.updateGroup(hidden), 'Team:a,b Lunch:?', []],
  ['a group goes', (table) => table.removeGroup(7), 'Lunch:?', ['list']],
  ['members of no group', (table) => table.updateGroupMembers(1, ['a']), 'Team:a,b Lunch:?', []],
  ['somebody joins', (table) => table.addGroupMember(7, 'c'), 'Team:a,b,c Lunch:?', ['members']],
  ['nobody joins twice', (table) => table.addGroupMember(7, 'a'), 'Team:a,b Lunch:?', []],
  ['one is not all of those unknown', (table) => table.addGroupMember(8, 'a'), 'Team:a,b Lunch:?', []],
  ['somebody leaves', (table) => table.removeGroupMember(7, 'a'), 'Team:b Lunch:?', ['members']],
  ['a stranger leaves', (table) => table.removeGroupMember(7, 'x'), 'Team:a,b Lunch:?', []],
])('%s', (_what, change, after, told) => {
  const heard: string[] = [];
  const table = new GroupTable(({ type }) => heard.push(type));
  expect(table.groupList()).toBeNull();
  table.updateGroupList([team, lunch]);
  table.updateGroupMembers(7, ['a', 'b']);
  heard.length = 0;
  change(table);
  const shown = table.groupList()!.map(({ id, name }) => `${name}:${table.groupMembers(id) ?? '?'}`);
  expect([shown.join(' '), heard]).toEqual([after, told]);
});

test('replies are cleaned, and one without its list is a failure', () => {
  const corpContactGroupMember = [{ id: 'a' }, { id: 'b' }, { id: 'a' }, { id: '' }, null];
  expect(membersIn({ result: { corpContactGroupMember } }, 7)).toEqual(['a', 'b']);
  const list = [team, { id: '9', name: 2026 }, null, { name: 'No id' }];
  expect(groupsIn({ result: { corpContactGroup: list } })).toEqual([team, { id: 9, name: '2026' }]);
  expect(() => membersIn({ result: {} }, 7)).toThrow();
  expect(() => groupsIn({ result: { corpContactGroup: null } })).toThrow();
});

test('a stale list doesn’t bring a removed member back', async () => {
  useDatastore({ populateGroupMembers: async () => {}, setGeneral: async () => {} } as never);
  const answers: ((ids: string) => void)[] = [];
  const confirmations: (() => void)[] = [];
  Object.assign(SERVICES, {
    editContactGroup: async () => ({ result: team }),
    getGroupMembers: () =>
      new Promise((resolve) =>
        answers.push((ids) =>
          resolve({ result: { corpContactGroupMember: [...ids].map((id) => ({ id })) } }),
        ),
      ),
    removeGroupMember: () => new Promise<void>((resolve) => confirmations.push(resolve)),
  });

  // A new group's members are fetched.
  await GROUPS.editContactGroup(team);
  answers[0]!('abc');
  await vi.waitFor(() => expect(GROUPS.getMemberListSync(7)).toEqual(['a', 'b', 'c']));

  const early = GROUPS.fetchGroupMembers(7);
  const removals = ['a', 'b'].map((id) => GROUPS.removeGroupMember(7, id));
  answers[1]!('abc');
  await Promise.resolve();
  expect(GROUPS.getMemberListSync(7)).toEqual(['c']);
  for (const confirm of confirmations) confirm();
  await Promise.all(removals);
  expect(GROUPS.getMemberListSync(7)).toEqual(['c']);

  // This list is newer than the removal: somebody has added the member again.
  await expect.poll(() => answers.length).toBe(3);
  answers[2]!('bc');
  await early;
  expect(GROUPS.getMemberListSync(7)).toEqual(['b', 'c']);
});

test('a new group has its members even if they were announced before the group', async () => {
  useDatastore({ populateGroupMembers: async () => {}, setGeneral: async () => {} } as never);
  const crew = { id: 11, name: 'Crew' };
  const list = new Deferred<object>();
  Object.assign(SERVICES, {
    getGroupsList: () => list.promise,
    getGroupMembers: async () => ({ result: { corpContactGroupMember: [{ id: 'a' }] } }),
  });
  const listed = GROUPS.fetchContactGroups();
  await GROUPS.fetchGroupMembers(crew.id);
  list.resolve({ result: { corpContactGroup: [crew] } });
  await listed;
  await vi.waitFor(() => expect(GROUPS.getMemberListSync(crew.id)).toEqual(['a']));

  // A server may answer a change without a list. That removes nobody.
  Object.assign(SERVICES, { editGroupMembers: async () => ({ result: {} }) });
  await expect(GROUPS.editGroupMembers(crew, ['b'])).rejects.toThrow();
  expect(GROUPS.getMemberListSync(crew.id)).toEqual(['a']);
});

const crew = { id: 9, name: 'Crew' };

test.each([
  ['lost its answer', [team], [team, crew], 9],
  ['never arrived', [team], [team], 'not saved'],
  ['has the name of another', [team, crew], [team, crew], 'not saved'],
])('a new group whose request %s', async (_how, before, after, outcome) => {
  const done = async () => {};
  useDatastore({ populateGroupMembers: done, deleteGroupMembers: done, setGeneral: done } as never);
  const lists = [before, after];
  Object.assign(SERVICES, {
    getGroupsList: async () => ({ result: { corpContactGroup: lists.shift() } }),
    getGroupMembers: async () => ({ result: { corpContactGroupMember: [] } }),
    addContactGroup: () => Promise.reject(new Error('cut')),
  });
  await GROUPS.fetchContactGroups();
  const saved = await GROUPS.addContactGroup('Crew').then(
    (group) => group.id,
    () => 'not saved',
  );
  expect(saved).toBe(outcome);
});

test.each([
  ['lost its answer', [], 'removed'],
  ['never arrived', [team], 'not removed'],
])('a removal that %s', async (_how, after, outcome) => {
  const done = async () => {};
  useDatastore({ deleteGroupMembers: done, setGeneral: done } as never);
  const lists = [[team], after];
  Object.assign(SERVICES, {
    getGroupsList: async () => ({ result: { corpContactGroup: lists.shift() } }),
    getGroupMembers: async () => ({ result: { corpContactGroupMember: [] } }),
    removeContactGroup: () => Promise.reject(new Error('cut')),
  });
  await GROUPS.fetchContactGroups();
  const removal = GROUPS.removeContactGroup(team);
  expect(
    await removal.then(
      () => 'removed',
      () => 'not removed',
    ),
  ).toBe(outcome);
});

test('if the response and the list are both lost, the next try finds the saved group', async () => {
  useDatastore({ populateGroupMembers: async () => {} } as never);
  let list: object[] | undefined = [team];
  Object.assign(SERVICES, {
    getGroupsList: async () => ({ result: { corpContactGroup: list } }),
    addContactGroup: () => Promise.reject(new Error('cut')),
  });
  await GROUPS.fetchContactGroups();
  list = undefined;
  await expect(GROUPS.addContactGroup('Crew')).rejects.toThrow('cut');
  list = [team, crew];
  await GROUPS.fetchContactGroups();
  expect(await GROUPS.addContactGroup('Crew')).toMatchObject(crew);
});
