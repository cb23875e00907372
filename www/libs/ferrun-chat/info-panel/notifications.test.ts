import { expect, test } from 'vitest';
import '../services/texts.fixture.ts';
import { muteUntilOf, notificationState, type Situation } from './notifications.ts';

const muted = (conversationId: string, muteUntil: string | null = null) => ({ conversationId, muteUntil });
const stream = (limit: number | undefined, ...optedInStreams: string[]) => ({
  isStream: true,
  limit,
  settings: { optedInStreams },
});
const chat = (limit: number | undefined, ...mutedDirects: ReturnType<typeof muted>[]) => ({
  isStream: false,
  limit,
  settings: { mutedDirects },
});
const until = expect.stringMatching(/^Muted until Mar \d+, 2020, /);

test.each<
  [
    string,
    Omit<Situation, 'conversationId'>,
    status: string,
    isLocked: boolean,
    label: unknown,
    note?: string,
  ]
>([
  ['a stream with room', stream(3, 'x'), 'are off', false, undefined, 'You can follow 2 more streams.'],
  [
    'a stream at the limit',
    stream(1, 'x'),
    'are off',
    true,
    undefined,
    'limit of streams that notify you (1)',
  ],
  ['a followed one can be left at the limit', stream(1, 'c'), 'are on', false, undefined, 'limit'],
  ['a chat with one left', chat(2, muted('x')), 'are on', false, 'Mute', 'You can mute 1 more conversation.'],
  [
    'a chat beyond the limit',
    chat(1, muted('x'), muted('y')),
    'are on',
    true,
    'Mute',
    'limit of muted conversations (1)',
  ],
  ['muted for a time', chat(undefined, muted('c', '2020-03-10T12:00:00Z')), 'are muted', true, until],
  ['muted for good', chat(undefined, muted('c')), 'are muted', true, undefined],
  ['no limit', stream(undefined, 'x'), 'are off', false, undefined],
  ['no settings', { isStream: false }, 'are on', false, 'Mute'],
])('%s', (...[, situation, status, isLocked, muteLabel, note]) => {
  const state = notificationState({ conversationId: 'c', ...situation });
  expect(state).toMatchObject({ status: `Notifications ${status}`, isLocked, muteLabel });
  expect(state.notes[0]).toEqual(note && expect.stringContaining(note));
});

test('a mute ends after an hour, a day, or never', () => {
  const ends = ['muteForHour', 'muteForDay', 'always'].map((key) =>
    muteUntilOf(`wz_chat.${key}`, 5)?.getTime(),
  );
  expect(ends).toEqual([3_600_005, 86_400_005, undefined]);
});
