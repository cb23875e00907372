import { isSameAddress } from '../../core/text/names.ts';
import { CHANNEL_MEMBER } from './constants.ts';
import { isInvitation, type ChannelRecord } from './record.ts';

interface Comparison {
  isChanged: boolean;
  /** The fetched list, in which a channel that hasn't changed has its old record. */
  channels: ChannelRecord[];
  /** The ids of those with another name or cover. */
  updated: string[];
  notices: { kind: 'invitation' | 'activity'; channel: ChannelRecord }[];
}

export function countUnread(channels: readonly ChannelRecord[]): number {
  return channels.filter((channel) => channel.binder.unread_feeds !== 0 || isInvitation(channel)).length;
}

/** What is new in a fetched list, for the user with this address. The first list of a run is no news. */
export function compareChannelLists(
  current: readonly ChannelRecord[] | undefined,
  fetched: readonly ChannelRecord[],
  myAddress: string | undefined,
): Comparison {
  if (!current) return { isChanged: true, channels: [...fetched], updated: [], notices: [] };
  const known = new Map(current.map((channel) => [channel.binder.id, channel]));
  const result: Comparison = {
    isChanged: current.length !== fetched.length,
    channels: [],
    updated: [],
    notices: [],
  };
  for (const channel of fetched) {
    const before = known.get(channel.binder.id);
    const isSame = before && !differs(before, channel);
    result.channels.push(isSame ? before : channel);
    if (isSame) continue;
    result.isChanged = true;
    if (before && looksDifferent(before, channel)) result.updated.push(channel.binder.id);
    if (!before && isInvitation(channel)) result.notices.push({ kind: 'invitation', channel });
    if (before && hasNews(before, channel, myAddress)) result.notices.push({ kind: 'activity', channel });
  }
  return result;
}

function looksDifferent({ binder: a }: ChannelRecord, { binder: b }: ChannelRecord): boolean {
  return a.name !== b.name || a.thumbnail_uri !== b.thumbnail_uri;
}

function differs(before: ChannelRecord, now: ChannelRecord): boolean {
  const [a, b] = [before.binder, now.binder];
  const isSameState =
    a.updated_time === b.updated_time && a.status === b.status && a.unread_feeds === b.unread_feeds;
  return !isSameState || before.category !== now.category || looksDifferent(before, now);
}

function hasNews(
  { binder: before }: ChannelRecord,
  { binder: now }: ChannelRecord,
  myAddress?: string,
): boolean {
  if (before.updated_time === now.updated_time || now.status !== CHANNEL_MEMBER || !now.unread_feeds)
    return false;
  if (!before.last_feed || !now.last_feed) return false;
  const isOwn = isSameAddress(now.last_feed.actor?.unique_id, myAddress);
  return before.last_feed.published !== now.last_feed.published && !isOwn;
}
