import { expect, test } from 'vitest';
import { replaceSettings } from '../../core/settings/tree.ts';
import { validateEmail } from '../../core/text/addresses.ts';
import type { Person } from '../../items/records.ts';
import { state } from '../../shortcuts/state.ts';
import { rawValueOf, refusalOf, type PickRules } from './who.ts';

const mail: Partial<Person> = {
  primaryEmail: 'a@uc.test',
  _searchList: [['a@uc.test', true, 'email', 'Work', true]],
};

test.each<[string, Partial<Person>, PickRules, string, boolean]>([
  ['anybody', {}, {}, '9.6', true],
  ['somebody on the home page', { id: 'tile' }, { shortcutSelect: true }, '9.6', false],
  ['somebody who is not', {}, { shortcutSelect: true }, '9.6', true],
  ['the address book, for a chat', { _isPersonal: true }, { chatSelect: true }, '9.6', false],
  ['somebody without mail', {}, { requireEmail: true }, '9.6', false],
  ['somebody with mail', mail, { requireEmail: true }, '9.6', true],
  ['somebody without channels, on an old server', {}, { channelSelect: true }, '7.2', false],
  ['somebody without channels, on a newer one', {}, { channelSelect: true }, '7.3', true],
])('picking %s', (_who, more, rules, version, canBePicked) => {
  replaceSettings({ currentServerVersion: { value: version } });
  state.list = [{ key: 'k', value: { type: 1, contactId: 'tile' } }];
  const person = { id: 'c1', firstName: 'Bob', lastName: 'Hale', _searchList: [], ...more } as Person;
  expect(refusalOf(person, rules) === '').toBe(canBePicked);
});

test.each<[string, PickRules, string | undefined]>([
  ['x', {}, undefined],
  ['x', { allowRawValues: true }, 'raw_value_x'],
  ['', { allowRawValues: true }, undefined],
  ['x', { allowRawValues: true, validateRawValues: validateEmail }, undefined],
  ...['x@y.test', 'Joe X <x@y.test>', '"X, Joe" <x@y.test>;', 'mailto:x@y.test', 'x@y.test,'].map(
    (text): [string, PickRules, string] => [
      text,
      { allowRawValues: true, validateRawValues: validateEmail },
      'raw_value_x@y.test',
    ],
  ),
])('the text "%s" under %j stands for %s', (text, rules, id) => {
  expect(rawValueOf(text, rules)?.id).toBe(id);
});
