/*
 * Times a slow and a quick operation on a faked clock and compares what reaches the platform's
 * log.
 */
import { expect, test, vi } from 'vitest';
import { platformWith } from '../platform.fixture.ts';
import { slots } from '../slots.ts';
import { makeTimeLoggingFunc } from './durations.ts';

test('a timed operation answers as before, and tells how long it took until its promise settled', async () => {
  const lines: string[] = [];
  slots.PLATFORM_PLUGIN = platformWith({ log: (_level, _tag, text) => lines.push(text) });
  const server = {
    name: 'a',
    async ask(question: string) {
      await new Promise((resolve) => setTimeout(resolve, 30));
      return this.name + question;
    },
  };
  vi.useFakeTimers();
  const ask = makeTimeLoggingFunc(server.ask, 'ask()', { longerThan: 10 });
  // The wrapper has to pass `this` on, or the operation would not find `name`.
  const answer = ask.call(server, '?');
  await vi.advanceTimersByTimeAsync(30);
  expect(await answer).toBe('a?');
  // The faked clock stands still during this call, and 0 ms is not above the limit of 10, so no
  // line is added.
  makeTimeLoggingFunc(() => 1, 'quick()', { longerThan: 10 })();
  vi.useRealTimers();
  slots.PLATFORM_PLUGIN = null;
  expect(lines).toEqual(['ask() completed after 30ms']);
});
