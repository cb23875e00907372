import type { browserPlugin } from '../../host/browser-plugin.ts';
import type { DataStore } from '../store/datastore.ts';
import type { HotkeyService } from './input/hotkeys.ts';
import type { PlatformPlugin } from '../device/platform-plugin.ts';

/** The Windows shell's small window for a call while the app is in the background. */
export interface Floater {
  closeFloaterTO(): void;
  showActive(show: boolean): void;
  backgrounded(isBackgrounded: boolean): void;
  viewMinimised(isMinimised: boolean): void;
  disableUntilForeground(): void;
  reset(closes: boolean): void;
  sendButtonStates(): void;
  updateCallInfo(call: object): void;
  updateContact(contact: object): void;
  useMeetName(): void;
  isOutgoingCall_TO(): boolean;
  isIncomingCall_TO(): boolean;
  isActiveCall_TO(): boolean;
  isFloaterOpened(): boolean;
  /** Whether the user has moved the call from the floater into the main window. */
  wasFloaterExpanded(): boolean;
  getKeepClose(): boolean;
  showIncoming(show: boolean): void;
  showOutgoing(show: boolean): void;
  showDravixFloaterReset(): void;
  onExpandClick(): void;
  onCollapseClick(): void;
  /** The text for the ring group through which the call came. */
  getGroupName(call: object): string;
  /** With `status`, the text is shown as a banner. */
  sendNetworkState(state: { status: boolean; msg?: string }): void;
  toAnswerDestinations(message: object): void;
}

/** A desktop's headset, whose lights show the state of the softphone's calls. */
interface Headset {
  holdCallHeadset(callId: number): void;
  retrieveCallHeadset(callId: number): void;
  muteHeadset(isMuted: boolean): void;
  connectToHeadset?(reason: string): void;
  deviceAttached?(maker: string, isAttached: boolean): void;
  incomingCallHeadset?(name: string, callId: number): void;
  incomingCallAnsweredHeadset?(callId?: number): void;
  outgoingCallHeadset?(callId: number): void;
  outgoingCallAnsweredHeadset?(callId: number): void;
  /** Without an id, there is no call left. */
  clearCallFromHeadset?(callId?: number): void;
}

/**
 * Facilities that only some platforms have. An empty slot means that there is none, and callers have to manage
 * without it. The slots are also on the window, under the same names.
 */
export const slots = {
  PLATFORM_PLUGIN: null as PlatformPlugin | null,
  ANDROID_PLUGIN: null as PlatformPlugin | null,
  IOS_PLUGIN: null as PlatformPlugin | null,
  OSX_PLUGIN: null as {
    manageBadges(count: number): void;
    previewPdf?(data: string | null, name: string): void;
  } | null,
  WIN10_PLUGIN: null,
  BROWSER_PLUGIN: null as typeof browserPlugin | null,
  FLOATER: null as Floater | null,
  HOTKEY: null as HotkeyService | null,
  HEADSET: null as Headset | null,
  DAVAVA_BRIDGE: null as {
    setupBridge(meetId: string, meetName?: string): void;
    meetCallback(meetId?: string, action?: string): void;
  } | null,
  /** A camera for platforms whose shell has none. Gives the photo as a data address. */
  TAKE_PHOTO: null as { run(): Promise<string> } | null,
  /** The message listener of a page that talks to a frame inside it. */
  handler: null as ((event: MessageEvent) => void) | null,
  /** Used instead of `DATASTORE_IDB` where the object store is unreliable. */
  DATASTORE_WEBSQL: null as DataStore | null,

  // Always empty here. Hosts' scripts look for these on the window.
  BB10_PLUGIN: null,
  WP8_PLUGIN: null,
};
