import { shortText } from '../../core/text/long-text.ts';
import { asList, asText, asTime } from '../../core/utils/records.ts';
import { CHANNEL_INVITED, CHANNEL_MEMBER, CHANNEL_OWNER } from './constants.ts';

export interface ServiceUser {
  id: string;
  /** The mail address. */
  unique_id: string;
  name?: string;
  picture_uri?: string;
}

export interface Member {
  user: ServiceUser;
  /** The role. */
  type?: string;
  status?: string;
  /** In ms since 1970; 0 where the service doesn't say. */
  created_time?: number;
}

/** The actor, object or target of an activity. */
export interface FeedPart {
  id?: string;
  objectType?: string;
  /** What kind of page it is. */
  type?: string;
  displayName?: string;
  unique_id?: string;
  content?: string | number;
  content_text?: string;
  items?: FeedPart[];
}

/** Something that has happened in a channel. */
export interface FeedRecord {
  published?: string | number;
  verb?: string;
  actor?: FeedPart;
  object?: FeedPart;
  target?: FeedPart;
}

export interface Binder {
  id: string;
  name: string;
  thumbnail_uri?: string;
  /** The user's standing. */
  status?: string;
  unread_feeds: number;
  /** In ms since 1970. */
  updated_time: number;
  users: Member[];
  last_feed?: FeedRecord | undefined;
  /** The last activity in words, where the event page has brought it. */
  lastFeed?: string;
}

/** A channel that changes gets a new record: lists know by that which rows to draw. */
export interface ChannelRecord {
  readonly binder: Readonly<Binder>;
  readonly category: number;
  _binderDetails?: object;
}

export interface CategoryRecord {
  readonly id: number;
  readonly name: string;
}

const listOf = (value: unknown): any[] => asList(value);

/** Reads the service's list. Channels without an id are left out. */
export function readChannels(list: unknown): ChannelRecord[] {
  return listOf(list)
    .filter((entry) => entry?.binder?.id)
    .map(({ binder, category }) => ({
      category: Number(category) || 0,
      binder: {
        ...binder,
        id: String(binder.id),
        name: shortText(String(binder.name ?? '')),
        // The service may omit it for members.
        status: binder.status || CHANNEL_MEMBER,
        unread_feeds: Number(binder.unread_feeds) || 0,
        updated_time: asTime(binder.updated_time) || 0,
        users: readMembers(binder.users),
      },
    }));
}

export function readMembers(list: unknown): Member[] {
  return listOf(list)
    .filter((member) => member?.user)
    .map((member) => ({
      ...member,
      user: readUser(member.user),
      created_time: asTime(member.created_time) || 0,
    }));
}

export function readUser(wire: unknown): ServiceUser {
  const { id, unique_id, name, picture_uri } = Object(wire);
  return { id: asText(id), unique_id: asText(unique_id), name: shortText(asText(name)), picture_uri };
}

export function readCategories(list: unknown): CategoryRecord[] {
  return listOf(list)
    .filter((entry) => Number.isFinite(Number(entry?.id)))
    .map(({ id, name }) => ({ id: Number(id), name: shortText(String(name ?? '')) }));
}

export function isInvitation({ binder }: ChannelRecord): boolean {
  return binder.status === CHANNEL_INVITED;
}

function entryOf({ binder }: ChannelRecord, me: ServiceUser | undefined): Member | undefined {
  return me && binder.users.find(({ user }) => user.id === me.id);
}

export function isOwnedBy(channel: ChannelRecord, me: ServiceUser | undefined): boolean {
  return entryOf(channel, me)?.type === CHANNEL_OWNER;
}

/** When something last happened in the channel; for an invitation, when that came. */
export function channelTime(channel: ChannelRecord, me: ServiceUser | undefined): number {
  const { status, updated_time: updated } = channel.binder;
  return status === CHANNEL_MEMBER ? updated : entryOf(channel, me)?.created_time || updated;
}

export function newestFirst(
  channels: readonly ChannelRecord[],
  me: ServiceUser | undefined,
): ChannelRecord[] {
  return channels.toSorted((a, b) => channelTime(b, me) - channelTime(a, me));
}

export function withBinder(channel: ChannelRecord, change: Partial<Binder>): ChannelRecord {
  return { ...channel, binder: { ...channel.binder, ...change } };
}

export const asMember = (channel: ChannelRecord): ChannelRecord =>
  withBinder(channel, { status: CHANNEL_MEMBER });
