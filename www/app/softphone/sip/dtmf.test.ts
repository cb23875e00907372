import type { RTCSession } from 'jssip/lib/RTCSession.js';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { Dtmf } from './dtmf.ts';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/** A call whose line takes keys in its sound, or not. To messages its other side says no, but for "1". */
function talk(canInsertDTMF: boolean) {
  const sound = Object.assign(new EventTarget(), { canInsertDTMF, toneBuffer: '', insertDTMF: vi.fn() });
  const session = {
    connection: { getSenders: () => [{ dtmf: sound }] },
    sendRequest(
      _method: string,
      { body, eventHandlers }: { body: string; eventHandlers: Record<string, () => void> },
    ) {
      const isTaken = body.startsWith('Signal=1');
      eventHandlers[isTaken ? 'onSuccessResponse' : 'onErrorResponse']!();
    },
  };
  const keys = new Dtmf(() => {}, new AbortController().signal);
  const send = (digits: string) =>
    keys.send(session as unknown as RTCSession, digits).then(
      () => 'sent',
      (error: Error) => error.message,
    );
  return { sound, send };
}

test.each([
  ['go out after long pauses', [',', ',', ',', '7', ''], 'sent'],
  ['stop without a word', [',', '7'], 'The other side has stopped listening'],
])('keys that %s', async (_what, tones, expected) => {
  const { sound, send } = talk(true);
  const outcome = send(',,,7');
  for (const tone of tones) {
    await vi.advanceTimersByTimeAsync(2100);
    sound.dispatchEvent(Object.assign(new Event('tonechange'), { tone }));
  }
  await vi.advanceTimersByTimeAsync(5000);
  expect(await outcome).toBe(expected);
});

test.each([
  [true, [['23', 120, 80]], 'sent'],
  [false, [], 'The other side takes no keys'],
])(
  'keys that are refused as messages go out in the sound, if that takes them by now: %s',
  async (does, inserted, expected) => {
    const { sound, send } = talk(false);
    const outcome = send('123');
    sound.canInsertDTMF = does;
    await vi.advanceTimersByTimeAsync(100);
    sound.dispatchEvent(Object.assign(new Event('tonechange'), { tone: '' }));
    expect(await outcome).toBe(expected);
    expect(sound.insertDTMF.mock.calls).toEqual(inserted);
  },
);
