import { afterEach, expect, test } from 'vitest';
import { replaceSettings } from '../../core/settings/tree.ts';
import type { Person } from '../records.ts';
import { NameOrder } from './name-order.ts';

const person = (id: string, firstName: string, lastName: string, more = {}) =>
  ({ id, firstName, lastName, _searchString: '', ...more }) as Person;
const namesOf = (people: readonly Person[]) =>
  people.map(({ firstName, lastName }) => `${firstName} ${lastName}`.trim());

const ann = person('1', 'Ann', 'Lee');
const anna = person('2', 'Anna', 'Abe');
const agnes = person('3', 'Ägnes', 'Öst');
const vera = person('4', 'vera', 'von Ahlen');
const zed = person('5', '', 'Zed');
const firm = person('6', '', '', { _searchString: 'northlight 4711' });

afterEach(() => replaceSettings({}));

test('people are sorted by the rules of the language, ignoring the blank between their names', () => {
  const people = [zed, vera, ann, firm, agnes, anna];
  new NameOrder().sort(people);
  expect(people).toEqual([agnes, anna, ann, firm, vera, zed]);
});

test('any selection has the same order, even after people were added, removed or renamed', () => {
  const order = new NameOrder();
  order.sort([zed, vera, ann, anna]);
  const renamed = person('2', 'Xenia', 'Abe');
  const some = [zed, renamed, agnes, ann];
  order.sort(some);
  expect(namesOf(some)).toEqual(['Ägnes Öst', 'Ann Lee', 'Xenia Abe', 'Zed']);
  expect(['3', '1', '2', '5', '4', '6'].map((id) => order.indexOf(some, id))).toEqual([0, 1, 2, 3, -1, -1]);
});

test('a changed order of first and last names counts from the next sorting on', () => {
  const order = new NameOrder();
  const people = [ann, anna];
  order.sort(people);
  expect(people).toEqual([anna, ann]);
  people.push(person('7', 'Zoe', 'Aalto'));
  replaceSettings({ reverseNameOrdering: { value: true } });
  order.sort(people);
  expect(namesOf(people)).toEqual(['Zoe Aalto', 'Anna Abe', 'Ann Lee']);
});

test('people without an id are kept', () => {
  const people = [person('', 'Bob', 'Hale'), person('', 'Ann', 'Reed')];
  new NameOrder().sort(people);
  expect(namesOf(people)).toEqual(['Ann Reed', 'Bob Hale']);
});
