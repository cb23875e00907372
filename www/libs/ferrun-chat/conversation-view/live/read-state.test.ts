import { expect, onTestFinished, test, vi } from 'vitest';
import { message } from '../../records/message.fixture.ts';
import { nothingRead, type Participant } from '../../records/message.ts';
import { Throttle } from './throttle.ts';
import { readersOf, settledDate, unreadOf } from './read-state.ts';

const list = [message('a', 1), message('b', 2), message('c', 3), message('local1', 9e9)];
const [early, middle, late] = list.map(({ createdOn }) => createdOn);

test.each([
  [early, 'b 2'],
  [late, undefined],
  ['0001-01-01T00:00:00Z', 'a 3+'],
  [undefined, 'a 3+'],
])('read up to %s, unread is: %s', (date, expected) => {
  const unread = unreadOf(list, date, true);
  expect(unread && `${unread.first.messageId} ${unread.count}`).toBe(expected);
});

test.each([
  ['a newer one holds', late, early, early, late],
  ['one that only lags doesn’t', early, late, early, late],
  ['one set back on another device holds', early, middle, middle, early],
  ['marked unread holds', '0001-01-01T00:00:00Z', late, undefined, nothingRead],
  ['none after a cached one is unread', undefined, early, early, nothingRead],
])('of the service’s last-read dates %s', (_, service, shown, cached, settled) => {
  expect(settledDate(service, shown, cached)).toBe(settled);
});

test('readers are those who have reached a message, without its sender and the user', () => {
  const members = Object.entries({
    zoe: late,
    dev: middle,
    eli: early,
    bob: late,
    ann: late,
    new: undefined,
  }).map(([userId, lastReadMessageDate]) => ({ userId, lastReadMessageDate }) as Participant);
  expect(readersOf(list[1]!, members, 'ann')).toEqual(['dev', 'zoe']);
});

test('resyncs within a window are merged into one, which going offline cancels', () => {
  vi.useFakeTimers({ now: 0 });
  onTestFinished(() => void vi.useRealTimers());
  const times: number[] = [];
  const window = new Throttle(30, () => times.push(Date.now()), new AbortController().signal);
  const steps = {
    0: 'request',
    10: 'request',
    20: 'request',
    60: 'request',
    70: 'quiet',
    200: 'request',
  } as const;
  for (const [time, step] of Object.entries(steps)) setTimeout(() => window[step](), Number(time));
  vi.runAllTimers();
  expect(times).toEqual([0, 50, 200]);
});
