import { expect, onTestFinished, test, vi } from 'vitest';
import { onNewDay } from './new-day.ts';

test('dates are right a second after a device has woken on another day, and not drawn anew on the same one', () => {
  vi.useFakeTimers({ now: new Date(2027, 0, 4, 18) });
  onTestFinished(() => void vi.useRealTimers());
  const redraw = vi.fn();
  onNewDay(redraw, new AbortController().signal);
  vi.advanceTimersByTime(3_600_000);
  expect(redraw).not.toHaveBeenCalled();
  // Timers stand still meanwhile.
  vi.setSystemTime(new Date(2027, 0, 5, 8));
  vi.advanceTimersByTime(1000);
  expect(redraw).toHaveBeenCalledOnce();
});
