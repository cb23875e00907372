import { expect, test } from 'vitest';
import { cached } from './cached.ts';

test('concurrent calls share one request, and a forced call sends a new one', async () => {
  let count = 0;
  const fetch = async () => [++count];
  expect(await Promise.all([cached(false, undefined, fetch), cached(true, [0], fetch)])).toEqual([[1], [1]]);
  expect(await cached<number[]>(false, [], fetch)).toEqual([]);
  expect(await cached(true, [], fetch)).toEqual([2]);
  const own = () => cached(true, [], async () => [++count]);
  expect(await Promise.all([own(), own()])).toEqual([[3], [4]]);
});

test('all callers get a failure, and the next call retries', async () => {
  let isDown = true;
  const fetch = async () => (isDown ? Promise.reject(new Error('down')) : 'up');
  const both = [cached(false, '', fetch), cached(false, '', fetch)];
  expect((await Promise.allSettled(both)).map(({ status }) => status)).toEqual(['rejected', 'rejected']);
  isDown = false;
  expect(await cached(false, '', fetch)).toBe('up');
});
