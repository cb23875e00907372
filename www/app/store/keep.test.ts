import { expect, test } from 'vitest';
import { Deferred } from '../core/deferred.ts';
import { useDatastore } from './datastore.ts';
import { keep } from './keep.ts';

test('of several waiting states only the newest is written, even after a failed save', async () => {
  const written: unknown[] = [];
  const first = new Deferred();
  const replaceValueArray = async (_id: number, items: unknown[]) =>
    written.push(items) === 1 && first.promise;
  useDatastore({ getInitPromise: async () => {}, replaceValueArray } as never);
  const failing = keep('OldSearches', ['a', 'b', 'c']);
  await expect.poll(() => written).toHaveLength(1);
  const later = [keep('OldSearches', ['a', 'b']), keep('OldSearches', ['a'])];
  first.reject(new Error('full'));
  await expect(failing).rejects.toThrow('full');
  await Promise.all(later);
  expect(written).toEqual([['a', 'b', 'c'], ['a']]);
});
