import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { untilKeysAreOut } from './media.ts';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test.each([
  ['go out after long pauses', [',', ',', ',', '7', ''], 'sent'],
  ['stop without a word', [',', '7'], 'stopped'],
])('keys that %s', async (_what, tones, expected) => {
  const keys = new EventTarget() as RTCDTMFSender;
  const outcome = untilKeysAreOut(keys, new AbortController().signal).then(
    () => 'sent',
    () => 'stopped',
  );
  for (const tone of tones) {
    await vi.advanceTimersByTimeAsync(2100);
    keys.dispatchEvent(Object.assign(new Event('tonechange'), { tone }));
  }
  await vi.advanceTimersByTimeAsync(5000);
  expect(await outcome).toBe(expected);
});
