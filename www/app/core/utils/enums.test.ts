/*
 * Checks the two-way name tables and the prototype link that `MakeSubclass` sets up.
 */
import { expect, test } from 'vitest';
import { generateEnum, MakeSubclass } from './enums.ts';

test('a table reads both ways, and an empty name keeps its position free', () => {
  const table = generateEnum(['A', '', 'C']);
  // `C` stays at 2 because the empty name uses up position 1 without an entry.
  expect(table).toEqual({ A: 0, 0: 'A', C: 2, 2: 'C' });
  expect(table[table.C]).toBe('C');
});

test('a constructor function inherits', () => {
  class Base {
    greet() {
      return 'hello';
    }
  }
  const Sub = function () {} as unknown as new () => Base;
  MakeSubclass(Sub, Base);
  const made = new Sub();
  expect(made.greet()).toBe('hello');
  // Without its own `constructor` property, the new prototype would inherit `Base` here.
  expect(made.constructor).toBe(Sub);
});
