import type { PSPCall } from '../../softphone/front/call-record.ts';
import type { CallState, HoldState } from './constants.ts';

/** What the call screens ask of a softphone call. */
type Operations = Pick<
  PSPCall,
  | 'properties'
  | 'answer'
  | 'reject'
  | 'hangup'
  | 'muteRinger'
  | 'hold'
  | 'deflect'
  | 'blindTransfer'
  | 'conference'
  | 'forceTransfer'
  | 'forceConference'
  | 'sendDtmf'
  | 'mute'
  | 'speakerMute'
  | 'getAudioPath'
  | 'getAudioPaths'
  | 'setAudioPath'
  | 'enableVideo'
  | 'getVideoSource'
  | 'getVideoSources'
  | 'setVideoSource'
>;

/** What the call model knows of a call of the app's own softphone. */
export interface PspCall extends Operations {
  callId: number;
  callState: CallState;
  holdState: HoldState;
  displayNumber: string;
  displayLabel: string;
  isOutgoing?: boolean;
  isUserTerminated?: boolean;
  /** The `callId` of its consultation partner, or 0. */
  relatedCall: number;
  /** 1 while a hold is negotiated, -1 while its end is, else 0. */
  waitingForHold: number;
  callSecure?: boolean;
  isSendingDtmf?: boolean;
  /** The digits sent so far. */
  dtmfHistory?: string;

  /** Tells the stack that the server holds the call for the user. */
  markLocallyHeld(held: boolean): void;
  /** Tells the stack who the server says is on the other side. */
  updateRemoteInformationFromCTI(label: string, number: string): void;
}
