// Data for the info panel and the suggestions: long lists, a text message and a customer.
import { randomUUID } from 'node:crypto';
import type { Platform } from '../../cloud/cloud.ts';
import type { Room } from '../../cloud/rooms.ts';
import type { Grant } from '../../cloud/tokens.ts';
import { accountId, grantFor } from '../cloud.ts';
import type { Company } from '../company.ts';
import { portrait } from '../portrait.ts';
import { pdf, spreadsheet } from '../showcase/files.ts';
import { share } from '../showcase/samples.ts';
import { articles } from './articles.ts';

const hour = 3_600_000;

/**
 * The fixed id lets `openTicket` recognise the customer's contact on later calls.
 */
export const customer: Grant = { userId: 'c0570000-0000-4000-8000-000000000001', accountId, role: 'USER' };
export const deskName = 'Help desk: Maya Lindqvist';

const questions = [
  'I forgot my password. How do I reset it?',
  'Where do I find last month’s invoice?',
  'Nobody can hear me with the new headset.',
  'Thank you, that helped.',
  'My account is locked.',
];

/** Starts a conversation of the customer and an agent, which the assist service reads. */
export function openTicket(cloud: Platform, name: string, agent: Grant, admittedAfter?: number) {
  cloud.assist.articles = articles;
  // Several tickets can be opened on one platform, but the customer must be among the contacts
  // only once.
  if (!cloud.contacts.some(({ contactId }) => contactId === customer.userId))
    cloud.contacts.push({
      contactId: customer.userId,
      name: 'Maya Lindqvist',
      email: 'maya@customer.example',
    });
  const parent = cloud.rooms.stream(name, 'PRIVATE', agent, false, randomUUID());
  cloud.rooms.join(parent, customer.userId, agent);
  return { parent, suggestions: cloud.assist.watch(parent, agent, admittedAfter) };
}

export function seedHelpDesk({ cloud, people, names }: Company): void {
  // People who are off the cloud get no grant and so join none of these rooms.
  const everybody = [...people.values()].filter(({ isOffCloud }) => !isOffCloud).map(grantFor);
  const agent = grantFor(names.get('farid')!);
  streamOf(cloud, 'All hands', withGuests(cloud, everybody, 700));
  shareFiles(cloud, everybody.slice(0, 12));
  receiveTextMessage(cloud, agent);
  askQuestions(cloud, agent);
}

/**
 * The first grant creates the room and adds the others, so the list must not be empty. The welcome
 * becomes the first message, which `shareFiles` relies on.
 */
export function streamOf({ rooms }: Platform, name: string, [creator, ...others]: Grant[]): Room {
  const room = rooms.stream(name, 'PRIVATE', creator!, false);
  for (const { userId } of others) rooms.join(room, userId, creator!);
  rooms.post(room, creator!, { body: `Welcome to ${name}!` });
  return room;
}

/** This number of members. If the company is too small, the rest are people whom only the platform knows. */
export function withGuests(cloud: Platform, colleagues: Grant[], count: number): Grant[] {
  // The slice is a copy, so guests aren't added to the caller's list. With 300 colleagues and a
  // count of 700, the loop adds `partner301` to `partner700`; with enough colleagues it doesn't
  // run.
  const members = colleagues.slice(0, count);
  for (let number = members.length + 1; number <= count; number++) {
    const guest = { userId: randomUUID(), accountId, role: 'USER' as const };
    const loginId = `partner${number}`;
    cloud.people.push({
      ...guest,
      loginId,
      email: `${loginId}@partner.example`,
      firstName: 'Partner',
      lastName: `${number}`,
    });
    members.push(guest);
  }
  return members;
}

const hoursAgo = (hours: number) => new Date(Date.now() - hours * hour).toISOString();

function shareFiles(cloud: Platform, team: Grant[]): void {
  const room = streamOf(cloud, 'Documents', team);
  const [count, picture] = [130, portrait(3)];
  // The welcome was posted just now and must move to before the files: it gets 655 hours ago,
  // while the first file gets 646 and the last one 1.
  room.messages[0]!.createdOn = room.messages[0]!.modifiedOn = hoursAgo(5 * (count + 1));
  for (let number = 1; number <= count; number++) {
    const stage = { cloud, room, from: team[number % team.length]! };
    const write = () => {
      // The test for 13 comes first, so number 39 is a photo although 3 divides it too. Of the 130
      // files, 10 are photos, 40 spreadsheets and 80 PDFs.
      if (number % 13 === 0) return share(stage, `Badge photo ${number}.jpg`, picture);
      if (number % 3 === 0)
        return share(stage, `Budget ${number}.xlsx`, spreadsheet([['Seats', `${number}`]]));
      return share(stage, `Offer ${number}.pdf`, pdf(`Offer ${number}`));
    };
    const message = write();
    const time = hoursAgo(5 * (count - number) + 1);
    // The body of a shared message is the key of its file in `room.files`. Message and file get
    // the same time.
    message.createdOn = message.modifiedOn = room.files.get(message.body)!.meta.createdOn = time;
  }
  // This must follow the loop, as it copies the last message's final date.
  markRead(room);
}

function receiveTextMessage({ rooms }: Platform, agent: Grant): void {
  // The sender borrows the agent's account, but has a phone number as user id.
  const sender = { ...agent, userId: '+15555550142' };
  const { room } = rooms.chatOf([agent.userId], sender);
  const _embedded = { users: { name: sender.userId } };
  // `chatOf` has already made the member, which is marked as a texting one before the message is
  // posted.
  Object.assign(room.members.get(sender.userId)!, { participantType: 'SMS', _embedded });
  rooms.post(room, sender, { body: 'Is the technician still coming today?' });
}

/** Asks 120 questions over three days. Every ninth suggestion is archived. */
function askQuestions(cloud: Platform, agent: Grant): void {
  const { parent, suggestions } = openTicket(cloud, deskName, agent, 0);
  const count = 120;
  for (let number = 1; number <= count; number++) {
    const question = cloud.rooms.post(parent, customer, { body: questions[number % questions.length]! });
    // The suggestion is read straight after the question is posted, so it must already be there;
    // otherwise the one before it would be dated again.
    const suggestion = suggestions.messages.at(-1)!;
    // A question and its suggestion share one time, half an hour after the pair before: the first
    // is 60 hours old, the last half an hour.
    for (const message of [question, suggestion])
      message.createdOn = message.modifiedOn = hoursAgo((count + 1 - number) / 2);
    if (number % 9 === 0) suggestion.tag = 'archived';
  }
  [parent, suggestions].forEach(markRead);
}

/**
 * The room needs at least one message, whose date then becomes every member's reading date.
 */
function markRead({ members, messages }: Room): void {
  for (const member of members.values()) member.lastReadMessageDate = messages.at(-1)!.createdOn;
}
