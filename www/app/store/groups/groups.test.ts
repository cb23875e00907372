import { expect, test } from 'vitest';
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
  expect(groupsIn({ result: { corpContactGroup: [team, null, { name: 'No id' }] } })).toEqual([team]);
  expect(() => membersIn({ result: {} }, 7)).toThrow();
  expect(() => groupsIn({ result: { corpContactGroup: null } })).toThrow();
});
