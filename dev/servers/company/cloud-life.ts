import type { Room } from '../cloud/rooms.ts';
import { accountId } from './cloud.ts';
import type { Company } from './company.ts';
import { pick } from './random.ts';

const replies = [
  'Good point, let me check',
  'Thanks, that helps 👍',
  'I’ll get back to you after the meeting',
  'Agreed',
];

const news = ['There is cake in the kitchen 🍰', 'Who has the key to room 3?', 'The printer works again.'];

/** Has colleagues without a client read what a real user has written, type for a while and, in a chat, answer. */
export function answerOnCloud({ cloud, people }: Company): void {
  const { rooms, publisher } = cloud;
  const real = publisher.listeners();
  const isColleague = (userId: string) => [...people.values()].some(({ guid }) => guid === userId);

  const attend = (room: Room) => {
    const last = room.messages.at(-1);
    const waited = Date.now() - Date.parse(last?.createdOn ?? '');
    if (!last || !real.has(last.createdBy) || waited < 1000 || waited > 10_000) return;
    const member = [...room.members.values()].find(
      ({ userId, status }) => status === 'ACCEPTED' && !real.has(userId) && isColleague(userId),
    );
    if (!member) return;
    const by = { userId: member.userId, accountId, role: 'USER' as const };
    if (member.lastReadMessageDate < last.createdOn)
      rooms.changeMember(room, member, by, { lastReadMessageDate: last.createdOn });
    else if (room.record.stream) return;
    else if (waited < 4000) rooms.type(room, member.userId);
    else rooms.post(room, by, { body: pick(Math.random, replies) });
  };
  const watched = [...new Set([...real].flatMap((userId) => rooms.of(userId)))];
  watched.forEach(attend);

  // Every few minutes, somebody posts news in a stream.
  const lively = watched.filter(({ record }) => record.stream && record.name === 'Everybody');
  for (const room of Math.random() < 0.005 ? lively : []) {
    const writer = pick(
      Math.random,
      [...room.members.keys()].filter((userId) => !real.has(userId)),
    );
    if (writer)
      rooms.post(room, { userId: writer, accountId, role: 'USER' }, { body: pick(Math.random, news) });
  }
}
