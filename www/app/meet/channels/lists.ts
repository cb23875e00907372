import { isEqual } from 'es-toolkit';
import { send } from '../../core/bus.ts';
import { kivo } from '../../core/kivo.ts';
import { LOG } from '../../core/log.ts';
import { nullFunc, reportException } from '../../core/namespace.ts';
import { pause } from '../../core/utils/waiting.ts';
import { METRICS } from '../../core/view/metrics.ts';
import { isDavavaGuest, isTelephonyOnlyMode } from '../../server/user/rights.ts';
import { DATASTORE } from '../../store/datastore.ts';
import { DAVAVASERVICE } from '../service/index.ts';
import { compareChannelLists, countUnread } from './compare.ts';
import { CHANNEL_UPDATED, ENABLED_STATE_CHANGE } from './constants.ts';
import { showNotice } from './notices.ts';
import {
  asMember,
  isInvitation,
  readCategories,
  readChannels,
  readUser,
  withBinder,
  type CategoryRecord,
  type ChannelRecord,
  type ServiceUser,
} from './record.ts';
import { Refresh } from './refresh.ts';
import { LIST_LAG, model, tell } from './state.ts';

const channelRefresh = new Refresh(fetchChannels);
const categoryRefresh = new Refresh(fetchCategories);

export async function getMe(force = false): Promise<ServiceUser> {
  if (force || !model.me) model.me = readUser(await DAVAVASERVICE.getMe());
  return model.me;
}

/**
 * Whether the lists are kept up to date: once a sync has succeeded. That the client is a phone only may become known
 * later, and nobody is told of channels then.
 */
const isListing = (): boolean => model.sync === 'succeeded' && !isTelephonyOnlyMode();

/** Empty until a sync has succeeded. */
export async function getChannelList(force = false): Promise<readonly ChannelRecord[]> {
  if (!isListing()) return [];
  if (model.channels && !force) return model.channels;
  return channelRefresh.ask();
}

/** Brings the list up to date after a change. Like the next one, it never rejects. */
export async function refreshChannels(): Promise<void> {
  if (isListing()) await channelRefresh.askAnew().catch(nullFunc);
}

export async function refreshCategories(): Promise<void> {
  if (isListing()) await categoryRefresh.askAnew().catch(nullFunc);
}

/** For a change that the service has just made: its lists don't show it at once. */
export async function refreshSoon(refresh = refreshChannels): Promise<void> {
  await pause(LIST_LAG);
  await refresh();
}

/** For a change whose answer got lost: fetches the list, which shows whether it was made. Rejects if that fails. */
export async function lookSoon(): Promise<void> {
  await pause(LIST_LAG);
  await channelRefresh.askAnew();
}

async function fetchChannels(): Promise<readonly ChannelRecord[]> {
  LOG.d('Davava', 'Refreshing channel list ...');
  const askedAt = performance.now();
  const [list, me] = await Promise.all([
    kivo.app.launchedWithoutServer ? DATASTORE.getChannels() : DAVAVASERVICE.getChannelList(),
    model.channels && getMe().catch(nullFunc),
  ]);
  const isOlder = (times: Map<string, number>, { binder }: ChannelRecord) =>
    askedAt <= (times.get(binder.id) ?? -1);
  const fetched = readChannels(list)
    .filter((channel) => !isOlder(model.removed, channel))
    .map((channel) => (isOlder(model.accepted, channel) ? asMember(channel) : channel));
  const { isChanged, channels, updated, notices } = compareChannelLists(
    model.channels,
    fetched,
    me?.unique_id,
  );
  if (!isChanged) return model.channels!;
  setChannels(channels);
  for (const channelId of updated) tell({ type: CHANNEL_UPDATED, channelId });
  for (const { kind, channel } of notices) showNotice(kind, channel);
  return channels;
}

/** The one place where the list changes: badge, screens and the device's copy follow it. */
export function setChannels(channels: readonly ChannelRecord[]): void {
  const hadAny = Boolean(model.channels?.length);
  const hasAny = channels.length > 0;
  const badge = countUnread(channels);
  model.channels = channels;
  if (badge !== model.badge) {
    model.badge = badge;
    setChannelCount();
  }
  tell();
  // Guests see something of channels only while they have one.
  if (hasAny !== hadAny && isDavavaGuest()) tell({ type: ENABLED_STATE_CHANGE, isAccessible: hasAny });
  DATASTORE.populateChannels(channels).catch(reportException);
}

export function getChannelForID(id: string | number | undefined): ChannelRecord | null {
  return model.channels?.find(({ binder }) => binder.id === String(id)) ?? null;
}

export function getHasRealChannel(): boolean {
  return model.channels?.some((channel) => !isInvitation(channel)) ?? false;
}

export function updateChannel(channel: ChannelRecord): void {
  const listed = getChannelForID(channel.binder.id);
  if (listed) setChannels(model.channels!.map((each) => (each === listed ? channel : each)));
}

/** Takes what the event page has heard of a channel. */
export function updateJsChannel(event: Record<string, unknown> = {}): void {
  const channel = getChannelForID(String(event.binder_id));
  const news = { unread_feeds: Number(event.feed_unread_count) || 0, lastFeed: String(event.message ?? '') };
  if (channel) updateChannel(withBinder(channel, { ...news, last_feed: undefined }));
}

export function getUnreadChannelCount(): number {
  return model.badge;
}

export function setChannelCount(): void {
  const badgeName = METRICS.STATIC_LAYOUT ? 'quillo' : 'FerrunChat';
  send('updateBadgeCount', { badgeName });
}

export function setUnreadCountToZero(id: string): void {
  const channel = getChannelForID(id);
  if (channel?.binder.unread_feeds) updateChannel(withBinder(channel, { unread_feeds: 0 }));
}

/** Empty until a sync has succeeded. */
export async function getCategoryList(force = false): Promise<readonly CategoryRecord[]> {
  if (!isListing()) return [];
  if (model.categories && !force) return model.categories;
  return categoryRefresh.ask();
}

async function fetchCategories(): Promise<readonly CategoryRecord[]> {
  LOG.d('Davava', 'Refreshing category list ...');
  const list = kivo.app.launchedWithoutServer ? DATASTORE.getCategories() : DAVAVASERVICE.getCategoryList();
  const fetched = readCategories(await list);
  if (model.categories && isEqual(fetched, model.categories)) return model.categories;
  model.categories = fetched;
  tell();
  DATASTORE.populateCategories(fetched).catch(reportException);
  return fetched;
}
