import { isDesktopHost } from '../../core/bridge/shell.ts';
import { Messenger, post, send } from '../../core/bus.ts';
import { Deferred } from '../../core/deferred.ts';
import { kivo } from '../../core/kivo.ts';
import { Locale } from '../../core/locale.ts';
import { LOG } from '../../core/log.ts';
import { nullFunc } from '../../core/namespace.ts';
import { METRICS } from '../../core/view/metrics.ts';
import type { View } from '../../core/view/view.ts';
import { Ferrun } from '../../cloud/index.ts';
import { isWZAuthEnable } from '../../server/settings/account.ts';
import { isHalfFilled, leaveForms } from '../../widgets/dialogs/half-filled.ts';
import { showToast } from '../../widgets/dialogs/ok-dialogs.ts';
import { DAVAVASERVICE } from '../service/index.ts';
import { CHANNEL_MEMBER, EDIT_CHANNEL } from './constants.ts';
import { setUnreadCountToZero } from './lists.ts';
import type { ChannelRecord } from './record.ts';
import { model } from './state.ts';

/** What a channel's page is made with. One that is open already gets its id only. */
export interface ChannelPageRequest {
  channelid?: string | undefined;
  channel?: ChannelRecord;
  launchMeet?: boolean;
  onAdd?(view: View): void;
  onLoad?(view: View): void;
  onRemove?(view: View): void;
  onUnload?(view: View): void;
  onDavavaLoadSuccess?(): void;
  onDavavaLoadFail?(): void;
}

type Origin = HTMLElement | null | undefined;

/** Whether channels and meetings run in the service's web pages, not in native views. */
export function useJsSdk(): boolean {
  return METRICS.STATIC_LAYOUT || isDesktopHost();
}

export function getCurrentChannel(): string | undefined {
  return model.current;
}

export function getOpenChannels(): ReadonlyMap<string, { channel: ChannelRecord; view: View }> {
  return model.open;
}

export function isChannelOpen(id: string): boolean {
  const { streamView } = kivo.app;
  return useJsSdk() ? Boolean(streamView?.open && streamView.channelId === id) : model.open.has(id);
}

/** Opens a channel. Rejects for one to which the user is only invited. */
export async function startChannel(channel: ChannelRecord, flush = false, el?: Origin, launchMeet = false) {
  const { id, name, status, unread_feeds: unread } = channel.binder;
  LOG.i('Davava', `Launching channel ${name}`);
  if (status !== CHANNEL_MEMBER) {
    LOG.w('Davava', 'The user is not yet a member of the channel');
    throw new Error('Not a member');
  }
  // On desktops, it takes the place of all pages. Who rather stays with a form opens nothing.
  if (useJsSdk() && isHalfFilled()) await new Promise<void>(leaveForms);
  const wasOpen = isChannelOpen(id);
  if (unread > 0) DAVAVASERVICE.markChannelAsRead(id).then(() => setUnreadCountToZero(id), nullFunc);
  if (!wasOpen && !useJsSdk()) {
    send('nativeUiChange');
    closeAllChannels();
  }
  model.current = id;
  if (useJsSdk()) {
    send('showStreamPage', { show: true, channel, el });
    return send('channelChanged', { channel });
  }
  const loaded = new Deferred();
  const flushSubPageStack = flush && METRICS.isSplitScreen();
  send('showSubPage', {
    view: 'davavanativeui',
    msg: getPageRequestInitMsg(channel, launchMeet, loaded, wasOpen),
    options: { origin: { el }, transition: !flushSubPageStack },
    result: {},
    flushSubPageStack,
  });
  if (!wasOpen) await loaded.promise;
}

export function getPageRequestInitMsg(
  channel: ChannelRecord,
  launchMeet: boolean,
  loaded?: Deferred,
  isOpen = false,
): ChannelPageRequest {
  const channelid = channel.binder.id;
  if (isOpen) return { channelid };
  return {
    channelid,
    channel,
    launchMeet,
    onAdd: nullFunc,
    onLoad: (view) => void model.open.set(channelid, { channel, view }),
    onRemove() {
      model.open.delete(channelid);
      // The user has left before it was loaded.
      loaded?.resolve();
    },
    onUnload() {
      if (model.current === channelid) model.current = undefined;
    },
    onDavavaLoadSuccess: () => loaded?.resolve(),
    onDavavaLoadFail: () => loaded?.reject(new Error('The channel cannot be loaded')),
  };
}

export function closeChannel({ binder }: { binder: { id: string } }): void {
  const view = model.open.get(binder.id)?.view;
  if (!view) return;
  send('removeSubPage', { view, transition: true });
  send('nativeUiChange');
}

export function closeAllChannels(): void {
  for (const { channel } of model.open.values()) closeChannel(channel);
}

/** Opens the channel's editor. */
export function showSettings(channel: ChannelRecord): void {
  const msg = { action: EDIT_CHANNEL, channel };
  post('showSubPage', { view: 'davavaCreateChannel', msg });
}

/** Whether the user can't meet in a channel. If so, they are told why. */
export function refusesMeet(): boolean {
  const { S } = Locale;
  const hasStreams = Ferrun.getIsEnabled();
  if (kivo.app.launchedWithoutServer) showToast(S.NoServerMeetError, S.Error);
  else if (!isWZAuthEnable()) return false;
  else if (hasStreams) showToast(S.WZAuthClassicStreamsErrorWithStreams, S.DravixError);
  else showToast(S.WZAuthClassicStreamsErrorWithoutStreams, S.DravixError);
  return true;
}

export function showMeetTab(channel: ChannelRecord, el: Origin = kivo.app.pages.originEl): void {
  const request = { name: 'showSubPage', view: 'davavazebmeet', msg: { channel } } as const;
  if (!useJsSdk()) return Messenger.postBroadcastMessage(request);
  Messenger.sendBroadcastMessage({ ...request, flushSubPageStack: false, options: { origin: { el } } });
}

export function hideMeetTab(channel: ChannelRecord, transitionFunc?: () => void): void {
  send('setUIFloatRegion', { showing: false, transitionFunc, msg: { channel } });
}
