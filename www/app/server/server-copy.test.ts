import { expect, test } from 'vitest';
import { Deferred } from '../core/deferred.ts';
import { ServerCopy } from './server-copy.ts';

test('a request is repeated after a concurrent change, and the newest answer counts for all', async () => {
  const copy = new ServerCopy<string>();
  const answers = Array.from({ length: 4 }, () => new Deferred<string>());
  let asked = 0;
  const read = () => copy.read(() => answers[asked++]!.promise);

  const first = read();
  const change = new Deferred();
  const changed = copy.change(change.promise);
  answers[0]!.resolve('of before');
  await Promise.resolve();
  expect([asked, copy.isChanging]).toEqual([1, true]);
  change.resolve();
  await changed;
  await expect.poll(() => asked).toBe(2);

  const second = read();
  answers[2]!.resolve('newest');
  expect(await second).toBe('newest');

  const third = read();
  answers[3]!.reject(new Error('down'));
  await expect(third).rejects.toThrow('down');
  answers[1]!.resolve('late');
  expect(await first).toBe('newest');
});
