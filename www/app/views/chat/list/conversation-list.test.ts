import { expect, test } from 'vitest';
import { en } from '../../../../lang/en.ts';
import { Locale } from '../../../core/locale.ts';
import type { ConversationContent } from '../../../items/chat/conversation-content.ts';
import { makePerson } from '../../../items/person/people.fixture.ts';
import { findsPeople } from './conversation-list.ts';

const bob = makePerson('bob', 'Bob Hale', { _searchList: [['2002', '', 'phone', '', true]] as never });

test.each([
  ['a colleague by their number', '2002', 'Bob Hale', true],
  ['somebody outside the directory by their name', 'mia cus', 'Mia Customer', true],
  ['nobody else outside the directory', 'carla', 'Mia Customer', false],
  ['whom nobody knows', 'carla', 'Unknown Contact', true],
  ['several whom nobody knows', 'carla', 'Unknown Contact & Unknown Contact', true],
])('a search finds %s', (_who, text, name, isFound) => {
  Object.assign(Locale, en);
  const selflessContacts = name === 'Bob Hale' ? [bob] : [];
  expect(findsPeople(text)({ name, selflessContacts } as unknown as ConversationContent)).toBe(isFound);
});
