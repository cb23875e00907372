import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { oneAtATime } from './one-at-a-time.ts';

beforeEach(() => vi.useFakeTimers());
afterEach(() => vi.useRealTimers());

test('requests at one moment share a run, and one during a run starts another', async () => {
  let value = 0;
  const seen: number[] = [];
  const look = oneAtATime(async () => {
    const now = value;
    await new Promise((resolve) => setTimeout(resolve, 100));
    seen.push(now);
  });
  const all = [look(), look(), look()];
  await vi.advanceTimersByTimeAsync(50);
  value = 1;
  all.push(look(), look());
  await vi.advanceTimersByTimeAsync(200);
  await Promise.all(all);
  expect(seen).toEqual([0, 1]);
});

test('a run that fails is told to those who asked, and the next one runs', async () => {
  const work = vi.fn().mockRejectedValueOnce(new Error('offline')).mockResolvedValue(undefined);
  const run = oneAtATime(work);
  const failed = expect(run()).rejects.toThrow('offline');
  await vi.runAllTimersAsync();
  await failed;
  const next = run();
  await vi.runAllTimersAsync();
  await expect(next).resolves.toBeUndefined();
});
