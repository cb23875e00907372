import { kivo } from '../../core/kivo.ts';
import { Locale } from '../../core/locale.ts';
import { LOG } from '../../core/log.ts';
import { tryCall } from '../../core/namespace.ts';
import { parseAnswer, zamPlugin } from './native.ts';

type ResultListener = (succeeded: boolean, event: unknown) => void;

let listener: ResultListener | undefined;
/** The next native view lies above those before. */
let nextZIndex = 0;

const LAYERS = 'zamPlugin';

const logCall = (name: string): void => LOG.d('androidPlugin', `${name}()`);

/** The native views of the collaboration service. */
export const davava = {
  davavaSetup(
    a: unknown,
    b: unknown,
    onResult: ResultListener,
    c: unknown,
    d: unknown,
    e?: unknown,
    f?: unknown,
  ): void {
    logCall('davavaSetup');
    listener = onResult;
    zamPlugin().davavaSetup(a ?? null, b ?? null, c, d, e ?? null, f ?? null);
  },
  /** Called by the native part. */
  onDavavaResult(text: string): void {
    LOG.d('androidPlugin', `onDavavaResult() - ${text}`);
    if (!listener || !text) return;
    const event = parseAnswer('onDavavaResult', text);
    if (event !== undefined) tryCall(listener, true, event);
  },
  davavaInitializeUserAccount(
    token?: string,
    firstName?: string,
    lastName?: string,
    d?: unknown,
    e?: unknown,
    pictureUrl?: string,
  ): void {
    logCall('davavaInitializeUserAccount');
    zamPlugin().davavaInitializeUserAccount(
      token ?? null,
      firstName ?? null,
      lastName ?? null,
      d ?? null,
      e,
      pictureUrl ?? null,
    );
  },

  /** The place counts on other platforms: here the chat takes the whole screen. Mode 3 starts a meeting. */
  davavaOpenChat(
    binderId: string,
    _left?: number,
    _top?: number,
    _width?: number,
    _height?: number,
    mode?: number,
  ): void {
    logCall('davavaOpenChat');
    zamPlugin().davavaOpenChat(binderId, mode || 0);
  },
  davavaInvokeDismissViewControllerBlock(): void {
    logCall('davavaInvokeDismissViewControllerBlock');
    zamPlugin().davavaInvokeOnSwipeActionListener(1);
  },
  setDavavaLocaleStrings(): void {
    zamPlugin().setDavavaLocaleStrings(Locale.S.MinimizeSharing, Locale.S.ReturnToCall);
  },

  stopDavavaMeetBannerCallTimer: (): void => zamPlugin().stopDavavaMeetBannerCallTimer?.(),
  blockDavavaVoip: (on: unknown): void => zamPlugin().blockDavavaVoip?.(on),
  davavaUnlinkAccount(): void {
    logCall('davavaUnlinkAccount');
    zamPlugin().davavaUnlinkAccount?.();
  },
  davavaJoinMeet(meetId?: string, displayName?: string): void {
    logCall('davavaJoinMeet');
    zamPlugin().davavaJoinMeet?.(meetId ?? null, displayName ?? null);
  },
  davavaStartMeet(meetId?: string): void {
    logCall('davavaStartMeet');
    zamPlugin().davavaStartMeet?.(meetId ?? null);
  },
  davavaSetSupportedMeetAudio(a: unknown, b: unknown): void {
    logCall('davavaSetSupportedMeetAudio');
    zamPlugin().davavaSetSupportedMeetAudio?.(a, b);
  },

  addDavavaPlugin(
    id: string,
    left?: number,
    top?: number,
    width?: number,
    height?: number,
    z?: number,
  ): void {
    kivo.addPluginUI(LAYERS, id, ...place(left, top, width, height), z ?? nextZIndex++);
  },
  resizeDavavaPlugin(id: string, left?: number, top?: number, width?: number, height?: number): void {
    kivo.resizePluginUI(LAYERS, id, ...place(left, top, width, height));
  },
  removeDavavaPlugin(id: string): void {
    kivo.removePluginUI(LAYERS, id);
    nextZIndex = Math.max(0, nextZIndex - 1);
  },
};

/** In window pixels; without a size, a view takes the whole window. */
function place(left?: number, top?: number, width?: number, height?: number) {
  return [left || 0, top || 0, width || kivo.v.w, height || kivo.v.h] as const;
}
