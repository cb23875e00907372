import type { CallModelEvent } from '../../calls/model/events.ts';
import type { CallUiEvent } from '../../calls/ui/state.ts';
import type { VoicemailChange } from '../../calls/voicemail/index.ts';
import type { NextCamera } from '../../softphone/devices.ts';
import type { SoftphoneChange } from '../../softphone/front/state.ts';
import type { Destination } from '../../server/user/numbers/destination-record.ts';
import type { Bare } from './index.ts';

/** Calls, the phones, the call history and the voicemail. */
export interface CallMessages {
  /** The view, the banner or the list of calls has changed in the controller of the call screens. */
  callUiEvent: CallUiEvent;
  /** News of the call model that the controller of the call screens doesn't handle. */
  callModelEvent: CallModelEvent;
  pspCallUpdated: Bare;
  /** Another phone has been chosen for dialling, or the phone's own line is busy or free. */
  phoneModel:
    { type: 'callWith'; data: number | string } | { type: 'phoneInUse'; data: { phoneInUse: boolean } };
  psp: SoftphoneChange;
  updateDeviceSelectionPopup: Bare;
  inUseCameraUnplugged: { cameraToSelect: NextCamera | null };

  // The call screens
  /** A search result is to be opened: calls and meetings are minimised. */
  minimiseCallPages: Bare;
  /** The button on the meeting's screen for the call that carries its voice. */
  handoffBtnClick: { msg: { isEnable: boolean } };
  declineInboundCallPage: Bare;
  /** A call is ringing: menus close. */
  showInboundCallPage: { msg?: object };
  /** A softphone call has sound and shows its page, or hides it while the user chooses whom the call goes to. */
  showHidePSPCallPage: { msg: { action: 'show' | 'hide'; showPage?: string } };
  removeInboundCallPage: { sessionId: null; notPSP: boolean };
  /** While a page has set this, the screen stays on when the phone is held to the ear. */
  setProximityDisallowed: { view: string; state: boolean };
  pspVideoShowing: { showing: boolean };
  /** iOS has to wake the softphone before it can dial. */
  ShowConnectionInProgress: Bare;
  setKeypadNumber: { number?: string | undefined };
  setKeypadMode: { psp: boolean; dtmf?: boolean; number?: string; sendTone?: (tone: string) => void };

  // A client that is a phone only
  showDravixTOClicked: Bare;
  showMainAppForUserTOMode: Bare;
  'to-on-notification-click': Bare;
  'to-inbound-call-destination': { answerBtnObj: object; answerDestinations: readonly Destination[] };

  // The call history and the voicemail
  callLogsUpdated: { msg?: { action: 'callLogDelete'; deletedSessionUuids: readonly unknown[] } };
  /** The list on the screen may be older than the stored one. */
  reloadHistory: Bare;
  showCallLogsSpinner: { value: boolean };
  vmListUpdated: { msg?: VoicemailChange };
  fetchVMMessagesFailed: Bare;
  /** The network is back: if the mailbox could not be fetched, it is fetched again. */
  fetchVMMessagesNwEstable: Bare;
  /** The history's page now shows its mailbox. */
  updateVoicemail: { query: string };
  showSetupDialInVoicemailPopup: { value: boolean };
  /** A playing voicemail stops, as another one or a call begins. */
  'pause-voicemail': Bare;
  hideVoicemail: { remove: boolean };
  /** The user begins to edit the mailbox, or has finished. */
  enableTabs: Bare;
  disableTabs: Bare;
}
