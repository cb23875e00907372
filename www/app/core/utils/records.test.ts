import { describe, expect, test } from 'vitest';
import { applyDiff, asList, deepCopy, diff, getNestedProp, stringifyError } from './records.ts';

/** As parsed from a file or an answer: the dangerous names are own keys. */
const hostile = () =>
  JSON.parse('{"__proto__":{"polluted":1},"constructor":{"prototype":{"polluted":1}},"safe":{"a":1}}');

describe('diff', () => {
  test.each([
    { name: 'a nested change', before: { a: 1, b: { c: 2, d: 3 } }, after: { a: 1, b: { c: 3, d: 3 } } },
    { name: 'new and lost keys', before: { a: 1, b: 2 }, after: { b: 2, c: { d: 4 } } },
    { name: 'a record in place of a value', before: { a: 1 }, after: { a: { b: 1 } } },
    { name: 'a value in place of a record', before: { a: { b: 1 } }, after: { a: null } },
    { name: 'a longer list', before: { a: [1] }, after: { a: [1, 2] } },
    { name: 'a shorter list', before: { a: [1, 2, 3] }, after: { a: [1] } },
  ])('applied to what was, gives what is: $name', ({ before, after }) => {
    const target: Record<string, unknown> = structuredClone(before);
    applyDiff(target, diff(before, after)!);
    expect(target).toStrictEqual(after);
  });

  test('holds what changed and nothing else', () => {
    expect(diff({ a: 1, b: { c: 2, d: 3 } }, { a: 1, b: { c: 3, d: 3 } })).toEqual({ b: { c: 3 } });
    expect(diff({ a: 1, b: 1 }, { a: 2, b: 2 }, ['b'])).toEqual({ b: 2 });
    expect(diff({ a: { b: [1] } }, { a: { b: [1] } })).toBeUndefined();
  });
});

test('keys that lead to the prototype are neither copied nor applied', () => {
  const target: Record<string, unknown> = { safe: {} };
  applyDiff(target, hostile());
  applyDiff(target, diff({}, hostile() as object)!);
  const copy = deepCopy(hostile());
  for (const record of [target, copy, {} as Record<string, unknown>]) {
    expect(record.polluted).toBeUndefined();
    expect(Object.hasOwn(record, 'constructor')).toBe(false);
  }
  expect(target).toEqual({ safe: { a: 1 } });
});

test('a copy shares no record or list with its original, and keeps its class', () => {
  class Contact {
    phones = [{ number: '1' }];
  }
  const original = { contact: new Contact(), since: new Date(0) };
  const copy = deepCopy(original);
  copy.contact.phones[0]!.number = '2';
  expect(original.contact.phones[0]!.number).toBe('1');
  expect(copy.contact).toBeInstanceOf(Contact);
  expect(copy.since).toBe(original.since);
});

test.each([
  ['a.b', 0],
  ['a.missing.c', undefined],
  ['a.b.c', undefined],
  ['a.none', undefined],
  ['toString.name', undefined],
])('the value at %s is %s', (path, expected) => {
  expect(getNestedProp(path, { a: { b: 0, none: null } })).toBe(expected);
});

test.each([
  [
    [1, null, 0, undefined],
    [1, 0],
  ],
  ['one', ['one']],
  ['', []],
  [null, []],
])('the entries of %j are %j', (sent, entries) => {
  expect(asList<unknown>(sent)).toEqual(entries);
});

test('errors tell their message wherever they stand, and circles end', () => {
  const record: Record<string, unknown> = { failed: new TypeError('no such device', { cause: 'line' }) };
  record.self = record;
  expect(JSON.parse(stringifyError(record))).toEqual({
    failed: { message: 'no such device', cause: 'line', stack: expect.stringContaining('records.test') },
  });
  expect(stringifyError(10n)).toBe('10');
  expect(stringifyError(undefined)).toBe('undefined');
});
