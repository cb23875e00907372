import { build } from '../../core/build.ts';
import { send, type Message } from '../../core/bus.ts';
import { addClass, createDiv, setClass } from '../../core/dom/elements.ts';
import { addSpinner } from '../../core/dom/spinners.ts';
import { kivo } from '../../core/kivo.ts';
import { Locale } from '../../core/locale.ts';
import { LOG } from '../../core/log.ts';
import { nullFunc } from '../../core/namespace.ts';
import { alt } from '../../core/tracing/usage-metrics.ts';
import { pause, within } from '../../core/utils/waiting.ts';
import type { JSView } from '../../core/view/view.ts';
import { DAVAVA } from '../../meet/channels/index.ts';
import type { ChannelPageRequest } from '../../meet/channels/open.ts';
import type { ChannelRecord } from '../../meet/channels/record.ts';
import { releaseChannelView } from '../../meet/native/opens.ts';
import { DAVAVASERVICE } from '../../meet/service/index.ts';
import type { Header } from '../header/header.ts';
import { stdHeader } from '../header/std-header.ts';
import type { OverNativeView } from '../main/native/native-regions.ts';
import { drawEmptyPage } from '../parts/empty-page.ts';

/** In ms. */
const OPEN_TIME = 20_000;
/** In ms: by then the native view has drawn itself. */
const SHOW_DELAY = 500;
/** In ms: by then the page covers the native view. */
const REMOVE_DELAY = { android: 300, ios: 100 };

/** A channel on a phone: the app's header, and below it a hole through which the service's native view shows. */
export function viewdavavanativeui(view: JSView, request: ChannelPageRequest = {}): void {
  const channel = request.channel ?? DAVAVA.getChannelForID(request.channelid);
  if (!channel) throw new Error(`There is no channel ${request.channelid}`);
  kivo.logCheckpoint(alt.checkpoint.ViewDavavaChannel);
  new NativeChannelPage(view, request, channel);
}

class NativeChannelPage {
  private readonly view: JSView & OverNativeView;
  private readonly request: ChannelPageRequest;
  private readonly id: string;
  private readonly header: Header;
  private readonly stage: HTMLElement;
  private readonly excuse: HTMLElement;

  private channel: ChannelRecord;
  /** "opened": the native view has the channel, and the page still covers it. */
  private state: 'opening' | 'opened' | 'showing' | 'failed' | 'removed' = 'opening';
  /** Whether the page has slid in. */
  private isAdded = false;

  constructor(view: JSView, request: ChannelPageRequest, channel: ChannelRecord) {
    this.view = Object.assign(view, {
      isNativeUiShowing: false,
      // The header, and the banners that have pushed it down.
      getBlockedAreas: () => [{ l: 0, t: 0, w: kivo.v.w, h: this.top }],
      getNativeTop: () => this.top,
    });
    this.request = request;
    this.channel = channel;
    this.id = channel.binder.id;
    addClass(view.container, 'native-ui');
    const { header, container } = stdHeader(view, {
      title: channel.binder.name,
      options: { forceHeaderBtns: true },
    });
    this.header = header;
    this.stage = container;
    addClass(container, 'davava-loading-whitespace');
    addSpinner(container, true);
    this.excuse = createDiv(container, 'channels-excuse');
    drawEmptyPage(this.excuse, 'no-network', Locale.S.DavavaOpenFailed, '');
    this.offerFunctions();
    this.setState('opening');
    view.handleMessage((message) => this.onMessage(message));
  }

  private get top(): number {
    return this.stage.getBoundingClientRect().top;
  }

  private offerFunctions(): void {
    const disabled = kivo.app.launchedWithoutServer;
    const meet = () => DAVAVA.refusesMeet() || DAVAVA.showMeetTab(this.channel);
    this.header.setFunctions({
      headerFns: [
        { label: Locale.S.DavavaChannelMeet, icon: 'meeting', disabled, fn: meet },
        { label: Locale.S.Edit, icon: 'edit', disabled, fn: () => DAVAVA.showSettings(this.channel) },
      ],
    });
  }

  private setState(state: NativeChannelPage['state']): void {
    if (this.state === 'removed') return;
    this.state = state;
    this.view.isNativeUiShowing = state === 'showing';
    setClass(this.view.container, 'native-ui-showing', state === 'showing');
    setClass(this.stage, 'davava-loading', state === 'opening' || state === 'opened');
    this.excuse.hidden = state !== 'failed';
    send('nativeUiChange');
  }

  private async open(): Promise<void> {
    const { request } = this;
    request.onLoad?.(this.view);
    try {
      await within(OPEN_TIME, DAVAVASERVICE.davavaOpenChat(this.id, request.launchMeet));
      request.onDavavaLoadSuccess?.();
    } catch (error) {
      if (this.state === 'removed') return;
      LOG.e('davava', `The channel was not opened: ${error}`);
      this.setState('failed');
      request.onDavavaLoadFail?.();
    }
  }

  /** Called when the native view shows the channel: also after a failure, and after each new login. */
  private onOpened(): void {
    if (this.state === 'removed') return;
    DAVAVASERVICE.addDavavaPlugin('davava', 0);
    if (this.state !== 'showing') this.setState('opened');
    this.showSoon();
  }

  private showSoon(): void {
    if (!this.isAdded) return;
    const show = () => this.state === 'opened' && this.setState('showing');
    pause(SHOW_DELAY, this.view.signal).then(show, nullFunc);
  }

  private leave(): void {
    this.setState('removed');
    DAVAVASERVICE.stopAnalyticsTimer();
    // Not at the end of the slide: by then, a new page may wait for the same channel.
    DAVAVASERVICE.clearOpenChat(this.id);
    setTimeout(releaseChannelView, build.ios ? REMOVE_DELAY.ios : REMOVE_DELAY.android);
    this.request.onRemove?.(this.view);
  }

  private followChannel(): void {
    const channel = DAVAVA.getChannelForID(this.id);
    if (channel && channel.binder.name !== this.header.title) this.header.setTitle(channel.binder.name);
    this.channel = channel ?? this.channel;
  }

  private onMessage(message: Message): void {
    switch (message.name) {
      case 'load':
        return void this.open();
      case 'add':
        this.isAdded = true;
        this.request.onAdd?.(this.view);
        return this.showSoon();
      case 'remove':
        return this.leave();
      case 'unload':
        if (this.state !== 'removed') this.leave();
        return this.request.onUnload?.(this.view);
      case 'davavaChatLoaded':
        return message.binderId === this.id ? this.onOpened() : undefined;
      case 'davavaChatFailed':
        return message.binderId === this.id ? this.setState('failed') : undefined;
      case DAVAVA.CHANGE_MESSAGE:
        return this.followChannel();
      case 'setUIFloatRegion':
        if (message.msg?.channel.binder.id !== this.id) return;
        message.transitionFunc?.();
        return send('nativeUiChange');
    }
  }
}
