import { expect, test } from 'vitest';
import { en } from '../../../../lang/en.ts';
import type { ConversationContent } from '../../../items/chat/conversation-content.ts';
import { makePerson } from '../../../items/person/people.fixture.ts';
import { findsPeople } from './conversation-list.ts';

const bob = makePerson('bob', 'Bob Hale', { _searchList: [['2002', '', 'phone', '', true]] as never });

test.each([
  ['a colleague by their number', '2002', 'Bob Hale', true],
  ['somebody outside the directory by their name', 'mia cus', 'Mia Customer', true],
  ['nobody else outside the directory', 'carla', 'Mia Customer', false],
  ['whom nobody knows', 'carla', '?', true],
  ['several whom nobody knows', 'carla', '? & ?', true],
  ['nobody who is only called so', 'carla', 'Unknown Contact', false],
])('a search finds %s', (_who, text, title, isFound) => {
  const nameWith = (unknown: string) => title.replaceAll('?', unknown);
  const selflessContacts = title === 'Bob Hale' ? [bob] : [];
  const chat = { name: nameWith(en.S.UnknownContact), nameWith, selflessContacts };
  expect(findsPeople(text)(chat as unknown as ConversationContent)).toBe(isFound);
});
