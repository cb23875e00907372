import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { lookOut } from './looking.ts';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('without changes, polling becomes rare; after a change, it is frequent again', () => {
  let [isNeeded, newest] = [false, 'old'];
  const look = vi.fn();
  const life = new AbortController();
  lookOut({ isNeeded: () => isNeeded, newest: () => newest, look }, life.signal);
  /** How often it polls in so many minutes. */
  const looksIn = (minutes: number) => {
    look.mockClear();
    vi.advanceTimersByTime(minutes * 60_000);
    return look.mock.calls.length;
  };
  expect(looksIn(60)).toBe(0);
  isNeeded = true;
  const first = looksIn(5);
  expect(first).toBeGreaterThan(2);
  expect(first).toBeLessThan(7);
  looksIn(30);
  expect([10, 11, 12]).toContain(looksIn(60));
  newest = 'new';
  expect(looksIn(5)).toBeGreaterThan(2);
  life.abort();
  expect(looksIn(60)).toBe(0);
});
