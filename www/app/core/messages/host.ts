import type { DeployLink } from '../../deploy/links.ts';
import type { Destination } from '../../server/user/numbers/destination-record.ts';
import type { Bare } from './index.ts';

/**
 * Messages that only the host sends: for hot keys, headsets, and the windows that it draws. Their fields are
 * checked where they are read.
 */
export interface HostMessages {
  acceptInboundCallPage: { isHotkey?: unknown };
  /** Accepts the call with one of the phones that the host was given. */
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

  /** From the host's own web phone. */
  webRTC_Connected: Bare;
  webRTC_SipUserInit: Bare;

  /** A text that the app shows to the user. */
  shownotif: { text: string; title?: string };
  DismissConnectionInProgress: Bare;
  removeServerConnectionBanner: Bare;
}

/** Messages that nothing in the app listens to, but a host may. */
export interface NewsForHost {
  nativeResponseTriggered: { x: number; y: number };
  commsstate: { queued: number };
  /** A listener that handles the link sets `handled`. */
  deployu: { deployRequest: DeployLink; handled: boolean };
  currentTab: { viewName: string | undefined; oldIndex: number };
  didchangepage: { tag: unknown; idx: number; lastIdx: number };
  popupClosed: Bare;
  /** After "modeChanged": there is no page to show beside the list. */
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
