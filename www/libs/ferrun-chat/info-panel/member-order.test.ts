import { expect, test } from 'vitest';
import { sortedByName } from './member-order.ts';

const names = new Map(Object.entries({ a: 'Alice', b: 'bob', B: 'Bob', z: 'Zoe', e: 'Émile' }));

test.each([
  ['case doesn’t count', 'z b a', 'a b z'],
  ['the nameless come last, in their order', '2 b 1 a', 'a b 2 1'],
  ['equal names keep their order', 'B a b', 'a B b'],
  ['by character codes', 'e z', 'z e'],
])('%s', (_, given, sorted) => {
  expect(sortedByName(given.split(' '), names).join(' ')).toBe(sorted);
});
