import { expect, test } from 'vitest';
import { badgesOf, type ChatSource, type Counts } from './badges.ts';

const nothing: Counts = {
  requests: 0,
  missed: 0,
  voicemail: 0,
  meets: 0,
  channels: 0,
  serverChats: 0,
  cloudChats: 0,
  cloudStreams: 0,
};
const something: Counts = {
  requests: 1,
  missed: 10,
  voicemail: 100,
  meets: 1000,
  channels: 10_000,
  serverChats: 100_000,
  cloudChats: 1_000_000,
  cloudStreams: 10_000_000,
};

test.each<[string, Partial<Counts>, ChatSource, number[]]>([
  ['server chats only', something, 'server', [10_111_111, 11_111_000, 110, 1]],
  ['cloud chats only', something, 'cloud', [11_011_111, 11_111_000, 110, 1]],
  ['both kinds', something, 'both', [11_111_111, 11_111_000, 110, 1]],
  ['a message nobody has counted', { voicemail: -1 }, 'server', [0, 0, 1, 0]],
  ['the same with a missed call', { voicemail: -1, missed: 1 }, 'server', [2, 0, 2, 0]],
  ['one new message', { voicemail: 1 }, 'server', [1, 0, 1, 0]],
])('the badges with %s', (_name, counts, source, expected) => {
  const { home, FerrunChat, callHistory, whiteList } = badgesOf({ ...nothing, ...counts }, source);
  expect([home, FerrunChat, callHistory, whiteList]).toEqual(expected);
});
