import { expect, test } from 'vitest';
import { makePerson } from '../../../items/person/people.fixture.ts';
import { listedMembers, memberEdits } from './member-edits.ts';

const member = (userId: string, name = '') => ({
  userId,
  name,
  contact: name ? makePerson(userId, name) : null,
});
const [bob, cid, one, two] = [member('b', 'Bob Hale'), member('c', 'Cid Moe'), member('x'), member('y')];

test.each([
  ['nothing', [bob, one, two], [], []],
  ['the second whom nobody knows goes', [bob, one], [], ['y']],
  ['one goes and is picked again', [one, two, member('b', 'Bob Hale')], [], []],
  ['one for another', [cid, one, two], [cid.contact], ['b']],
])('edits: %s', (_case, now, added, removed) => {
  expect(memberEdits([bob, one, two], now)).toEqual({ added, removed });
});

test('members stand once, those without a name first', () => {
  expect(listedMembers([cid, bob, one, member('b', 'Bob Hale')]).map(({ userId }) => userId)).toEqual([
    'x',
    'b',
    'c',
  ]);
});
