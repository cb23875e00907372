import { expect, test } from 'vitest';
import { Deferred } from './deferred.ts';

test('tells at once that it has settled, and settles once', async () => {
  const answer = new Deferred<number>();
  expect(answer.settled).toBe(false);
  answer.resolve(1);
  answer.reject(new Error('late'));
  expect(answer.state).toBe('fulfilled');
  await expect(answer.promise).resolves.toBe(1);
});
