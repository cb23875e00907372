import { expect, test } from 'vitest';
import { TimeoutError, Utils } from './utils.ts';

test.each([
  ['/m?$skip=100&$top=50', { $Skip: 100, $Top: 50 }],
  ['/m?$skipToken=bz00MA%3D%3D&$search=R%26D', { $SkipToken: 'bz00MA%3D%3D', $Search: 'R%26D' }],
  // With these links, a caller would request the same page for ever.
  ['/m?$top=50', undefined],
  ['/m?$skipToken=&$top=50', undefined],
  [undefined, undefined],
])('after the link %s comes %j', (next, query) => {
  expect(Utils.getOdataNext({ _links: { next } })).toEqual(query);
});

test('a limit in time ends the wait', async () => {
  const never = new Promise(() => {});
  await expect(Utils.timeout(10, never)).rejects.toBeInstanceOf(TimeoutError);
  await expect(Utils.timeout(1000, Promise.resolve(1))).resolves.toBe(1);
  expect(Utils.timeout(0, never)).toBe(never);
});

test.each([
  [0, []],
  [undefined, []],
  [['a'], ['a']],
  ['a', ['a']],
])('%j is the list %j', (item, list) => {
  expect(Utils.toArray<unknown>(item)).toEqual(list);
});
