import type { DeployLink } from '../../deploy/links.ts';
import type { Destination } from '../../server/user/numbers/destination-record.ts';
import type { Bare } from './index.ts';

/**
 * What only the host sends: hot keys, headsets, and the windows that it draws.
 * Fields are checked where they are read.
 */
export interface HostMessages {
  acceptInboundCallPage: { isHotkey?: unknown };
  /** With one of the phones that the host was given. */
  acceptInboundCallForTO: { dest?: Destination };
  declineCallFromFloaterTO: Bare;
  endCurrentCTICall: Bare;
  endCallFromFloaterTO: Bare;
  TOMuteLabel: Bare;
  floaterExpandEvent: Bare;
  toggleCallMinimise: Bare;
  getActiveCallStartedTime: Bare;
  setProximityMonitoring: { state?: unknown };
  /** The headset's mute button. */
  WPcallmuted: { value: unknown };

  hotkeyKeypadAdd: { val?: unknown };
  keypadLeft: Bare;
  keypadRight: Bare;
  searchAllNavUp: Bare;
  searchAllNavDown: Bare;
  clearKeypadNumber: Bare;

  // To the pages that are open, and to the header over a screen that the host has brought
  setCustomBtn: { btnText?: string; btnFunc?: () => void };
  openContextMenu: Bare;
  colour: { colour: string };
  menuClosing: { options?: { keepSearchAllOpen?: boolean } };
  layout: Bare;
  resetScroll: Bare;
  updateSearch: Bare;
  getLocationStarted: Bare;
  getLocationEnded: Bare;

  /** The host's own web phone. */
  webRTC_Connected: Bare;
  webRTC_SipUserInit: Bare;

  /** A text to show. */
  shownotif: { text: string; title?: string };
  DismissConnectionInProgress: Bare;
  removeServerConnectionBanner: Bare;
}

/** What the app tells, though nothing in it listens: a host may. */
export interface NewsForHost {
  nativeResponseTriggered: { x: number; y: number };
  commsstate: { queued: number };
  /** A listener that takes the link sets `handled`. */
  deployu: { deployRequest: DeployLink; handled: boolean };
  currentTab: { viewName: string | undefined; oldIndex: number };
  didchangepage: { tag: unknown; idx: number; lastIdx: number };
  popupClosed: Bare;
  /** After "modeChanged": the place beside a list stays empty. */
  noSubPageComplete: Bare;
  screenTransitionStarting: Bare;
  callScreenTransitioning: { newShortCutWidth: number };
  streamViewShowing: Bare;
  clearSelectedItem: Bare;
  createChannelClosed: Bare;
  loadedFirstItem: Bare;
  voicemailFaxContainerClosed: Bare;
  contactclosed: { contact: unknown; call: unknown };
  davavaHeaderHeightChange: { px: number };
  groupChangeNotif: { groupChanged: unknown };
  groupMemberChangeNotif: { message: unknown };
  setEdit: { msg: boolean };
  shortcutUpdated: { value: { shortcut: unknown; key: string } };
  settingsChanged: { params: object };

  CallTransferReqSent: Bare;
  pspCancelConsult: Bare;
  pspStartTransfer: { contact: unknown; transferNumber: string };
}
