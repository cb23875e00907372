import { randomBytes } from 'node:crypto';
import { Refusal } from '../front/messages.ts';
import type { Person } from './people.ts';

export interface Member {
  person: Person;
  isOwner: boolean;
  status: 'BOARD_MEMBER' | 'BOARD_INVITED';
  since: number;
  /** Each user's own. */
  category: number;
  unread: number;
}

/** What somebody did, in the service's own words. */
export interface Deed {
  verb: string;
  object?: Record<string, unknown>;
  target?: Record<string, unknown>;
}

export interface Feed extends Deed {
  published: string;
  actor: { id: string; unique_id: string; displayName: string };
}

export interface Channel {
  id: string;
  name: string;
  /** The JPEG that the owner sent, and how many they have sent. */
  cover?: Buffer;
  covers: number;
  /** In ms. */
  updated: number;
  members: Member[];
  feeds: Feed[];
  todos: { name: string; isDone: boolean }[];
  /** Whoever has the key may read the file. */
  files: { key: string; name: string; bytes: Buffer }[];
}

/** What the collaboration service knows. */
export interface Collaboration {
  isOn: boolean;
  /** Who runs the channels' meets: the conferencing server, or the service itself. */
  meetType: 'ZEB_MEET' | 'DAVAVA_MEET';
  clientId: string;
  orgId: string;
  channels: Map<string, Channel>;
  /** The channels as lists show them: a moment late. */
  listed: Map<string, Channel>;
  categories: Map<Person, { id: number; name: string }[]>;
  pictures: Map<Person, Buffer>;
  tokens: Map<string, { person: Person; ends: number }>;
  lastId: number;
  /** What is out of order on purpose. */
  faults: { refusesTokens: boolean; offersNothing: boolean; sdk: 'well' | 'missing' | 'slow' | 'error' };
  /** The open pages hear of each change: with what was done, where it is something to tell. */
  watchers: Set<(channel?: Channel, feed?: Feed) => void>;
}

/** In ms. */
const LIST_LAG = 300;
const TOKEN_LIFE = 12 * 3_600_000;

export function makeCollaboration(): Collaboration {
  return {
    isOn: false,
    meetType: 'ZEB_MEET',
    clientId: 'dravix-web',
    orgId: 'Pq7Vx2LmT9aKc4RbN6sHd8W',
    channels: new Map(),
    listed: new Map(),
    categories: new Map(),
    pictures: new Map(),
    tokens: new Map(),
    lastId: 100,
    faults: { refusesTokens: false, offersNothing: false, sdk: 'well' },
    watchers: new Set(),
  };
}

/** Grace has no channels of her own: she takes part where she is invited. */
export const isGuest = (person: Person): boolean => person.login === 'grace';

export const fullName = (person: Person): string => `${person.firstName} ${person.lastName}`;

export const personPart = (person: Person) => ({
  id: `U${person.guid}`,
  unique_id: person.address,
  displayName: fullName(person),
});

export function issueToken(service: Collaboration, person: Person): string {
  const token = randomBytes(24).toString('base64url');
  service.tokens.set(token, { person, ends: Date.now() + TOKEN_LIFE });
  return token;
}

export function holderOf(service: Collaboration, token: string | null | undefined): Person | undefined {
  const grant = service.tokens.get(token ?? '');
  return grant && grant.ends > Date.now() ? grant.person : undefined;
}

export function categoriesOf(service: Collaboration, person: Person): { id: number; name: string }[] {
  if (!service.categories.has(person)) service.categories.set(person, []);
  return service.categories.get(person)!;
}

export const memberOf = (channel: Channel | undefined, person: Person): Member | undefined =>
  channel?.members.find((member) => member.person === person);

/** The channel, for somebody who has at least this right in it. Others don't learn that it exists. */
export function enter(
  service: Collaboration,
  id: string | undefined,
  person: Person,
  right: 'invited' | 'member' | 'owner',
) {
  const channel = service.channels.get(id ?? '');
  const member = memberOf(channel, person);
  if (!channel || !member) throw new Refusal(404, 'There is no such channel');
  const isAllowed = { invited: true, member: member.status === 'BOARD_MEMBER', owner: member.isOwner }[right];
  if (!isAllowed) throw new Refusal(403, `Only for the channel's ${right}s`);
  return { channel, member };
}

export function foundChannel(
  service: Collaboration,
  owner: Person,
  name: string,
  time = Date.now(),
): Channel {
  const id = `B${++service.lastId}`;
  const channel: Channel = { id, name, covers: 0, updated: 0, members: [], feeds: [], todos: [], files: [] };
  service.channels.set(id, channel);
  addMember(channel, owner, 'BOARD_MEMBER', time).isOwner = true;
  record(service, channel, owner, { verb: 'create', object: { objectType: 'binder' } }, time);
  return channel;
}

export function addMember(
  channel: Channel,
  person: Person,
  status: Member['status'],
  since = Date.now(),
): Member {
  const member = { person, isOwner: false, status, since, category: 0, unread: 0 };
  channel.members.push(member);
  return member;
}

export function removeMember(channel: Channel, person: Person): void {
  channel.members = channel.members.filter((member) => member.person !== person);
}

export const comment = (text: string): Deed => ({
  verb: 'post',
  object: { objectType: 'comment', content_text: text },
});

export function addFile(channel: Channel, name: string, bytes: Buffer): Deed {
  channel.files.push({ key: randomBytes(12).toString('hex'), name, bytes });
  return { verb: 'create', object: { objectType: 'page', type: 'PAGE_TYPE_FILE', displayName: name } };
}

export function addTodo(channel: Channel, name: string): Deed {
  channel.todos.push({ name, isDone: false });
  return { verb: 'create', object: { objectType: 'todo', displayName: name } };
}

/** Somebody has done something in the channel. It is news to all other members. */
export function record(
  service: Collaboration,
  channel: Channel,
  actor: Person,
  deed: Deed,
  time = Date.now(),
): void {
  channel.updated = Math.max(time, channel.updated + 1);
  const feed = { ...deed, actor: personPart(actor), published: new Date(channel.updated).toISOString() };
  channel.feeds.push(feed);
  for (const member of channel.members) {
    if (member.person !== actor && member.status === 'BOARD_MEMBER') member.unread++;
  }
  // Whoever has the channel open has read it before any list knows.
  for (const watcher of service.watchers) watcher(channel, feed);
  publish(service, channel);
}

/** Lets the lists follow a change, or the channel's end. */
export function publish(service: Collaboration, channel: Channel, lag = LIST_LAG): void {
  const copy = {
    ...channel,
    members: channel.members.map((member) => ({ ...member })),
    feeds: channel.feeds.slice(-1),
  };
  const show = () =>
    service.channels.has(channel.id)
      ? service.listed.set(channel.id, copy)
      : service.listed.delete(channel.id);
  if (lag) setTimeout(show, lag).unref();
  else show();
}
