import { range } from 'es-toolkit';
import { never } from '../cloud/clock.ts';
import type { Message, Room } from '../cloud/rooms.ts';
import type { Grant } from '../cloud/tokens.ts';
import { grantFor } from './cloud.ts';
import type { Company } from './company.ts';
import { portrait } from './portrait.ts';
import { pick, randomRow } from './random.ts';
import { share } from './showcase/samples.ts';

const minute = 60_000;
const day = 24 * 60 * minute;

/** A message: who says it (0 is Ann), how many minutes ago, and the text. */
type Line = [speaker: number, age: number, text: string];

const withBob: Line[] = [
  [1, 2900, 'Do you have a minute for the Hamburg offer?'],
  [0, 2898, 'Sure. What do you need?'],
  [1, 2897, 'They want 40 seats instead of 25.'],
  [1, 2896, 'Same price per seat, or do we go down?'],
  [0, 2890, 'Five percent down, if they sign for two years.'],
  [1, 1500, 'They signed!'],
  [0, 1497, 'Wonderful 🎉'],
  [0, 1496, 'I’ll tell the installation team.'],
  [1, 32, 'Their IT asks for a date.'],
  [1, 31, 'Would the second week of next month work?'],
  [1, 12, 'No hurry, tomorrow is fine.'],
];

const atLunch: Line[] = [
  [2, 95, 'Lunch at half past twelve?'],
  [3, 93, 'Yes! The place with the dumplings?'],
  [0, 90, 'I’ll book a table.'],
];

const subjects = [
  'The gateway',
  'The night build',
  'The Hamburg line',
  'The voicemail server',
  'The new headset',
];
const news = [
  'is back up.',
  'needs a restart.',
  'works for me now.',
  'drops calls after ten minutes. Who can have a look?',
];

export function date(message: Message, time: number): void {
  message.createdOn = message.modifiedOn = new Date(time).toISOString();
}

/** Marks everything as read for all members, except for Ann's last messages. */
export function markRead({ members, messages, record }: Room, ann?: Grant, unread = 0): void {
  record.createdOn = messages[0]?.createdOn ?? record.createdOn;
  for (const member of members.values()) {
    const last = messages.at(member.userId === ann?.userId ? -1 - unread : -1);
    if (last) member.lastReadMessageDate = last.createdOn;
  }
}

/** Ann's conversations on the cloud platform, and the company's portraits there. */
export function seedConversations({ cloud, people }: Company): void {
  const { rooms } = cloud;
  const everybody = [...people.values()].filter(({ isOffCloud }) => !isOffCloud).slice(0, 600);
  const team = everybody.slice(0, 12).map(grantFor);
  const [ann, bob] = team as [Grant, Grant];
  const at = (speaker: number) => team[speaker % team.length]!;
  for (const { guid, picture } of everybody.slice(0, 12)) {
    if (typeof picture === 'number') cloud.photos.set(guid, { type: 'image/jpeg', bytes: portrait(picture) });
  }

  const chat = (...others: number[]) =>
    rooms.chatOf(
      others.map((other) => at(other).userId),
      ann,
    ).room;
  const stream = (name: string, visibility: string, members: Grant[]) => {
    const room = rooms.stream(name, visibility, bob);
    for (const { userId } of members) if (userId !== bob.userId) rooms.join(room, userId, bob);
    return room;
  };
  const talk = (room: Room, lines: Line[], unread = 0) => {
    for (const [speaker, age, body] of lines)
      date(rooms.post(room, at(speaker), { body }), Date.now() - age * minute);
    markRead(room, ann, unread);
    return room;
  };

  talk(chat(1), withBob, 3);
  talk(chat(2, 3), atLunch);
  chat(4).record.modifiedOn = new Date(Date.now() - 9 * day).toISOString();
  talk(stream('Everybody', 'PUBLIC', everybody.map(grantFor)), [
    [1, 4000, 'The office is closed on Friday afternoon.'],
  ]);
  talk(stream('Running club', 'PUBLIC', team.slice(1, 5)), [
    [2, 600, 'Ten kilometres on Thursday, easy pace.'],
  ]);
  rooms.join(
    talk(stream('Budget', 'PRIVATE', team.slice(1, 3)), [[1, 300, 'First draft is ready.']]),
    ann.userId,
    bob,
    'INVITED',
  );
  writeHistory(cloud, stream('Operations', 'PRIVATE', team), team);
}

const smallTalk = [
  'Can you call me back when you are free?',
  'The slides are in the shared folder.',
  'Thanks, that was quick!',
  'I have moved our meeting to Thursday.',
  'Did the customer answer?',
];

/** Adds so many conversations, and gives the first dozen some of each kind of list entry. */
export function seedLists({ cloud, people }: Company, more: number): void {
  const { rooms } = cloud;
  const everybody = [...people.values()].filter(({ isOffCloud }) => !isOffCloud).map(grantFor);
  const team = everybody.slice(0, 12);
  const [ann, bob] = team as [Grant, Grant];
  const next = randomRow(11);
  const say = (room: Room, from: Grant, body = pick(next, smallTalk), unreadFor?: Grant) => {
    if (room.messages.length > 0) return;
    date(rooms.post(room, from, { body }), Date.now() - (0.2 + next() * 20) * day);
    markRead(room);
    if (unreadFor) room.members.get(unreadFor.userId)!.lastReadMessageDate = never;
  };
  const chat = (from: Grant, ...to: Grant[]) =>
    rooms.chatOf(
      to.map(({ userId }) => userId),
      from,
    ).room;
  const stream = (name: string, members: Grant[]) => {
    const room = rooms.stream(name, 'PRIVATE', bob);
    for (const { userId } of members) if (userId !== bob.userId) rooms.join(room, userId, bob);
    return room;
  };

  for (const [place, person] of team.entries()) {
    for (const step of [2, 3, 5]) {
      const other = team[(place + step) % team.length]!;
      // The second unread conversation is the one with Bob.
      const isUnread = step === 2 || (step === 3 && person !== ann);
      if (other !== person) say(chat(other, person), other, undefined, isUnread ? person : undefined);
    }
  }
  const circles = (size: number) =>
    range(0, team.length, size).map(
      (first) => range(first, first + size).map((place) => team[place % team.length]) as [Grant, ...Grant[]],
    );
  for (const group of circles(3)) say(chat(...group), group[0]);
  for (const group of circles(4)) {
    const hidden = chat(...group);
    say(hidden, group[0]);
    for (const member of hidden.members.values()) member.conversationVisibility = 'HIDDEN';
  }
  // While it is empty, only the person who has begun it sees it.
  chat(team.at(-1)!, ...team.slice(0, -1));

  // One member whom only the platform knows, and one whom nobody knows.
  const guest = { ...ann, userId: '5eed0000-0000-4000-9000-000000000001' };
  const nobody = { ...ann, userId: '5eed0000-0000-4000-9000-000000000002' };
  cloud.people.push({
    ...guest,
    loginId: 'greta',
    email: 'greta@partner.example',
    firstName: 'Greta',
    lastName: 'Voss',
  });
  say(chat(guest, ann), guest, 'Our offer is on its way.');
  say(stream('Partners', [ann, guest, nobody]), guest, `@${ann.userId} could you check the contract?`, ann);

  const others = everybody.slice(12);
  for (const other of others.slice(0, more)) say(chat(other, ann), other);
  for (let number = 1; number <= more / 5; number++) say(stream(`Project ${number}`, team), bob);
}

/** Writes 2,000 messages from 14 months. The unusual ones are among the newest. */
function writeHistory(cloud: Company['cloud'], room: Room, team: Grant[]): void {
  const { rooms } = cloud;
  const next = randomRow(7);
  const count = 2000;
  const outsiders = new Map([
    [1985, 'k0'],
    [1987, 'nobody'],
  ]);
  let speaker = team[0]!;
  for (let number = 1; number <= count; number++) {
    if (next() < 0.6) speaker = pick(next, team);
    const from = { ...speaker, userId: outsiders.get(number) ?? speaker.userId };
    const body = `${pick(next, subjects)} ${pick(next, news)} (#${number})`;
    const write = () => {
      if (number % 330 === 0) return rooms.announce(room, from, 'participant-join')!;
      if (number === 271) return share({ cloud, room, from }, 'New colleague.jpg', portrait(5));
      return rooms.post(room, from, {
        body,
        ...(number === 1983 && { contentType: 'application/vnd.vorlund.hidden' }),
      });
    };
    const message = write();
    // Ten messages at a time, every other day. Three have the same time to the millisecond.
    const back = count - (number === 1992 || number === 1993 ? 1991 : number);
    date(message, Date.now() - 60 * minute - Math.floor(back / 10) * 2.12 * day - (back % 10) * 2 * minute);
  }
  markRead(room);
}
