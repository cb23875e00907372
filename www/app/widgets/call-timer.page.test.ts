import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { CallTimer, timerText } from './call-timer.ts';

beforeEach(() => void vi.useFakeTimers({ now: 1_000_000_000 }));
afterEach(() => void vi.useRealTimers());

test.each([
  [0, '00:00'],
  [65, '01:05'],
  [3599, '59:59'],
  [3725, '01:02:05'],
  [360_000, '100:00:00'],
])('%i seconds are %s', (seconds, text) => {
  expect(timerText(seconds)).toBe(text);
});

test('it counts from the start of the call until it is stopped', () => {
  const timer = new CallTimer(document.body);
  const text = () => timer.timerDiv.textContent;
  timer.start(Date.now() - 3_598_700);
  expect([text(), timer.timerDiv.classList.contains('show')]).toEqual(['59:58', true]);
  vi.advanceTimersByTime(300);
  expect(text()).toBe('59:59');
  vi.advanceTimersByTime(1000);
  expect(text()).toBe('01:00:00');

  timer.start(Date.now() + 5000);
  expect(text()).toBe('00:00');
  timer.stop();
  expect([text(), vi.getTimerCount(), timer.getStartTime()]).toEqual(['', 0, 0]);
  timer.start(0);
  expect([text(), timer.timerDiv.classList.contains('show')]).toEqual(['', true]);
});
