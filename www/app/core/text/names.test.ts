import { afterEach, expect, test } from 'vitest';
import { replaceSettings } from '../settings/tree.ts';
import {
  nameInOrder,
  nameText,
  setContactColor,
  sortAlphabetically,
  sortStatusesAlphabetically,
} from './names.ts';

const lastNameFirst = () => replaceSettings({ reverseNameOrdering: { value: true } });
afterEach(() => replaceSettings({}));

test.each([
  { id: 1234, color: '#f3d280' },
  { id: '1000', color: '#ffa9a9' },
  { id: '1230', color: '#afd6f6' },
  { id: '2005', color: '#a4f0ff' },
  { id: 'Personal_0120', color: '#f3d280' },
  { id: '77_0120', personal: true, color: '#f3d280' },
  { id: 'no digits', color: '#f3d280' },
  { id: '', color: '#f3d280' },
])('the contact $id has the colour $color', ({ id, personal, color }) => {
  expect(setContactColor(id, personal)).toBe(color);
});

test('names follow the user’s order unless the natural one is asked for', () => {
  const anna = { firstName: 'Anna', lastName: 'Berg' };
  expect(nameText(anna)).toBe('Anna Berg');
  expect(nameInOrder({ firstName: 'Anna' })).toEqual({ first: '', last: 'Anna' });
  lastNameFirst();
  expect(nameText(anna)).toBe('Berg Anna');
  expect(nameText(anna, true)).toBe('Anna Berg');
  expect(nameInOrder({ lastName: 'Berg' })).toEqual({ first: 'Berg', last: '' });
});

test('sorts by the name that the user sees first, nameless entries before all', () => {
  const rows = [
    { id: 1, firstName: 'Anna', lastName: 'Zorn' },
    { id: 2, call: { firstName: 'Ben', lastName: 'Adler' } },
    { id: 3, contact: { firstName: 'Carl', lastName: 'Moser' } },
    { id: 4 },
  ];
  const order = () => {
    sortAlphabetically(rows);
    return rows.map(({ id }) => id);
  };
  expect(order()).toEqual([4, 1, 2, 3]);
  lastNameFirst();
  expect(order()).toEqual([4, 2, 3, 1]);
});

test('statuses sort as the language does', () => {
  const entries = ['Working', 'äußerst beschäftigt', 'Away'].map((name) => ({ status: { name } }));
  const sorted = sortStatusesAlphabetically(entries).map(({ status }) => status.name);
  expect(sorted).toEqual(['äußerst beschäftigt', 'Away', 'Working']);
});
