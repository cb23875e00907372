import { build } from '../../core/build.ts';
import { send } from '../../core/bus.ts';
import { Deferred } from '../../core/deferred.ts';
import { kivo } from '../../core/kivo.ts';
import { slots } from '../../core/slots.ts';
import { alt } from '../../core/tracing/usage-metrics.ts';
import { model } from '../channels/state.ts';
import { login } from '../service/login.ts';
import { getNativeUISize, removeDavavaPlugin } from './views.ts';

/** A channel that a page wants to see in the native view. */
interface Open {
  readonly shown: Deferred;
  readonly launchMeet: boolean;
  /** Its first request has met an ended token, and was repeated. */
  isRetried: boolean;
}

const MODE = { chat: 0, meet: 3 };

/** The channels that open, each by its id until its page forgets it. */
const opens = new Map<string, Open>();
let openedAt: number | undefined;

/** Resolves when the native view shows the channel. */
export function davavaOpenChat(binderId: string, launchMeet = false, force = false): Promise<void> {
  const before = opens.get(binderId);
  if (before && !before.shown.settled && !force) return before.shown.promise;
  if (!slots.PLATFORM_PLUGIN || !(build.android || build.ios))
    return Promise.reject(new Error('There is no native view'));
  const open = { shown: new Deferred(), launchMeet, isRetried: false };
  opens.set(binderId, open);
  askAfter(login(), binderId, open);
  return open.shown.promise;
}

export function clearOpenChat(binderId: string): void {
  opens.delete(binderId);
}

function askAfter(loggingIn: Promise<void>, binderId: string, open: Open): void {
  const ask = () => {
    if (opens.get(binderId) !== open) return;
    const { l, t, w, h } = getNativeUISize();
    slots.PLATFORM_PLUGIN?.davavaOpenChat(binderId, l, t, w, h, open.launchMeet ? MODE.meet : MODE.chat);
  };
  loggingIn.then(ask).catch((cause) => fail(binderId, open, cause));
}

/** A channel may also fail long after it was shown: its page hears of that on the bus. */
function fail(binderId: string, open: Open, cause: unknown): void {
  open.shown.reject(cause);
  if (opens.get(binderId) === open) send('davavaChatFailed', { binderId });
}

/** All channels share one view, and the next one's page may have taken it over. */
export function releaseChannelView(): void {
  if (model.open.size === 0) removeDavavaPlugin('davava');
}

/** The SDK doesn't always name the channel: then it is the one that was asked for last. */
const named = (binderId: string): string => binderId || ([...opens.keys()].at(-1) ?? '');

export function onChannelOpened(given: string): void {
  const binderId = named(given);
  const open = opens.get(binderId);
  if (!open) return releaseChannelView();
  open.shown.resolve();
  open.isRetried = false;
  openedAt ??= Date.now();
  send('nativeUiChange');
  send('davavaChatLoaded', { binderId });
}

/** A channel couldn't be opened. If the failure has begun a login, the channel gets one more try after that. */
export function onChannelFailed(given: string, cause: Error | undefined, loggingIn?: Promise<void>): void {
  const binderId = named(given);
  const open = opens.get(binderId);
  if (!open) return releaseChannelView();
  if (build.android) removeDavavaPlugin('davava');
  if (loggingIn && !open.isRetried) {
    open.isRetried = true;
    askAfter(loggingIn, binderId, open);
  } else if (cause) fail(binderId, open, cause);
}

export function stopAnalyticsTimer(): void {
  if (openedAt !== undefined) kivo.logDynChoice(alt.dynchoice.DavavaTimeInStream, Date.now() - openedAt);
  openedAt = undefined;
}
