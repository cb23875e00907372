import { randomBytes } from 'node:crypto';
import { Refusal } from '../front/messages.ts';
import type { Person } from './people.ts';

export interface Member {
  person: Person;
  isOwner: boolean;
  status: 'BOARD_MEMBER' | 'BOARD_INVITED';
  since: number;
  /** The category in which this member has the channel. */
  category: number;
  unread: number;
}

/** What somebody has done, in the service's own words. */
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
  /** The picture that the owner has uploaded as a JPEG, and how many they have uploaded. */
  cover?: Buffer;
  covers: number;
  /** In ms since 1970. */
  updated: number;
  members: Member[];
  feeds: Feed[];
  todos: { name: string; isDone: boolean }[];
  /** The files. Anybody with the key may read one. */
  files: { key: string; name: string; bytes: Buffer }[];
}

/** The data of the collaboration service. */
export interface Collaboration {
  isOn: boolean;
  /** Whether the conferencing server or the service itself runs the channels' meets. */
  meetType: 'ZEB_MEET' | 'DAVAVA_MEET';
  clientId: string;
  orgId: string;
  channels: Map<string, Channel>;
  /** The channels as they are in lists, which follow a moment later. */
  listed: Map<string, Channel>;
  categories: Map<Person, { id: number; name: string }[]>;
  pictures: Map<Person, Buffer>;
  tokens: Map<string, { person: Person; ends: number }>;
  lastId: number;
  /** Faults of the service that were switched on. */
  faults: { refusesTokens: boolean; offersNothing: boolean; sdk: 'well' | 'missing' | 'slow' | 'error' };
  /** Called for open pages at each change, with what was done if it can be reported. */
  watchers: Set<(channel?: Channel, feed?: Feed) => void>;
}

/** How much later than the changes lists follow, in ms. */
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

/** Whether the person is a guest: Grace has no channels of her own and takes part only where she is invited. */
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

/** The channel, if the person has at least this right in it. Others are told that there is none. */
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

/** Records what somebody has done in the channel. For all other members, it is unread. */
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
  // Open pages are told first: their users have read it before lists show it as unread.
  for (const watcher of service.watchers) watcher(channel, feed);
  publish(service, channel);
}

/** Updates the channel in the lists, or removes it. */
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
