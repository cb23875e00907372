import { expect, test } from 'vitest';
import { mergeRequests } from './requests.ts';

const read = (contactLogin: string, time: number) => ({ contactLogin, readFlag: 1 as const, time });
const unread = (contactLogin: string, time: number) => ({ contactLogin, readFlag: 0, time });
const listed = (imAddress: string, date: number | string) => ({ imAddress, date });
const held = [read('bob', 1), read('dev', 2)];

test.each([
  ['read marks survive', [listed('dev', 2), listed('bob', 1)], held],
  [
    'who asks again is unread and last',
    [listed('bob', 5), listed('dev', 2)],
    [read('dev', 2), unread('bob', 5)],
  ],
  ['answered ones go, and a login counts once', [listed('kim', 3), listed('kim', 4)], [unread('kim', 4)]],
  ['the server writes logins in any case', [listed('DEV', 2), listed('Bob', 1)], held],
  ['a date is a time', [listed('bob', new Date(1).toISOString())], [read('bob', 1)]],
  ['none are left', [], []],
])('%s', (_name, list, merged) => {
  expect(mergeRequests(held, list)).toEqual(merged);
});
