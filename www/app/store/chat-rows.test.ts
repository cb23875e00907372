import { expect, test } from 'vitest';
import { conversationFromDbRow } from './chat-rows.ts';

test.each([
  { roomIds: '[3,12,7]', rooms: [3, 12, 7], latestRoomId: 12 },
  { roomIds: '[3,', rooms: [], latestRoomId: 0 },
  { roomIds: 'null', rooms: [], latestRoomId: 0 },
])('a stored chat with the rooms $roomIds', ({ roomIds, rooms, latestRoomId }) => {
  const row = { id: 1, participants: 'anna,ben', corrId: 'c', roomIds };
  const chat = { id: 1, participants: ['anna', 'ben'], corrId: 'c', roomIds: rooms, latestRoomId };
  expect(conversationFromDbRow(row)).toEqual(chat);
});
