import type { CallModelEvent } from '../../calls/model/events.ts';
import type { CallUiEvent } from '../../calls/ui/state.ts';
import type { VoicemailChange } from '../../calls/voicemail/index.ts';
import type { NextCamera } from '../../softphone/devices.ts';
import type { SoftphoneChange } from '../../softphone/front/state.ts';
import type { Destination } from '../../server/user/numbers/destination-record.ts';
import type { Bare } from './index.ts';

/** Calls, the phones, the call history and the voicemail. */
export interface CallMessages {
  /** The call screens' controller has another view, banner or list of calls. */
  callUiEvent: CallUiEvent;
  /** What the call model tells and that controller doesn't take. */
  callModelEvent: CallModelEvent;
  pspCallUpdated: Bare;
  /** The phone that dials is another one, or the phone's own line is busy or free. */
  phoneModel:
    { type: 'callWith'; data: number | string } | { type: 'phoneInUse'; data: { phoneInUse: boolean } };
  psp: SoftphoneChange;
  updateDeviceSelectionPopup: Bare;
  inUseCameraUnplugged: { cameraToSelect: NextCamera | null };

  // The call screens
  /** A search result opens: calls and meetings make way. */
  minimiseCallPages: Bare;
  /** The meeting screen’s button, for the call that carries its voice. */
  handoffBtnClick: { msg: { isEnable: boolean } };
  declineInboundCallPage: Bare;
  /** A call rings: menus close. */
  showInboundCallPage: { msg?: object };
  /** A softphone call has sound, or makes way for the choice of whom it goes to. */
  showHidePSPCallPage: { msg: { action: 'show' | 'hide'; showPage?: string } };
  removeInboundCallPage: { sessionId: null; notPSP: boolean };
  /** While a page says so, an ear at the phone doesn't turn the screen off. */
  setProximityDisallowed: { view: string; state: boolean };
  pspVideoShowing: { showing: boolean };
  /** iOS wakes the softphone before it dials. */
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
  /** The list that is shown may be behind the stored one. */
  reloadHistory: Bare;
  showCallLogsSpinner: { value: boolean };
  vmListUpdated: { msg?: VoicemailChange };
  fetchVMMessagesFailed: Bare;
  /** The network is back: a mailbox that failed is fetched again. */
  fetchVMMessagesNwEstable: Bare;
  /** The history’s page shows its mailbox. */
  updateVoicemail: { query: string };
  showSetupDialInVoicemailPopup: { value: boolean };
  /** A voicemail that plays stops for another one, or for a call. */
  'pause-voicemail': Bare;
  hideVoicemail: { remove: boolean };
  /** The mailbox is being edited, or no longer. */
  enableTabs: Bare;
  disableTabs: Bare;
}
