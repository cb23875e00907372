/*
 * Runs `holdoff` on a fake clock, where the recorded texts show which work ran and when.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { holdoff } from './holdoff.ts';

let ran: string[];
let typing: holdoff;

beforeEach(() => {
  vi.useFakeTimers();
  ran = [];
  typing = new holdoff(() => ran.push(`stopped after ${Date.now()}`));
  // Starts the clock at 0, so recorded times are milliseconds into the test.
  vi.setSystemTime(0);
});
afterEach(() => void vi.useRealTimers());

test('each call pushes the run back', () => {
  // Calls come at 0, 400 and 800; only the last timer survives and fires at 1800.
  for (const _key of 'abc') {
    typing.delay(1000);
    vi.advanceTimersByTime(400);
  }
  expect(typing.waiting()).toBe(true);
  vi.advanceTimersByTime(5000);
  expect(ran).toEqual(['stopped after 1800']);
  expect(typing.waiting()).toBe(false);
});

test('other work replaces the usual once', () => {
  typing.delay(10, () => ran.push('other'));
  vi.advanceTimersByTime(10);
  typing.delay(10);
  vi.advanceTimersByTime(10);
  expect(ran).toEqual(['other', 'stopped after 20']);
});

test('a cancelled run is dropped, or done at once', () => {
  typing.delay(10);
  typing.cancel();
  expect(typing.waiting()).toBe(false);
  typing.delay(10);
  typing.cancel(true);
  // Adds nothing, as the first `cancel(true)` has already cleared the scheduled work.
  typing.cancel(true);
  vi.advanceTimersByTime(100);
  expect(ran).toEqual(['stopped after 0']);
});
