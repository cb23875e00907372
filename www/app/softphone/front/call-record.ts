/** What the stack knows of a call, by name. */
export interface CallProperties {
  CallId?: string;
  CallNumber?: string;
  CallRemoteName?: string;
  CallPAssertedIdentity?: string;
  CallPAssertedIdentityId?: string;
  [name: string]: unknown;
}

/** How one direction of a call sounds. */
export interface AudioStats {
  rFactor: number;
  jitterAvgMs: number;
  totalPacketsLost: number;
  packetsExpected: number;
  roundTripTimeAvgMs: number;
  codec: string;
}

/** A softphone call, as the rest of the app sees and controls it. */
export interface PSPCall {
  readonly callId: number;
  callState: number;
  holdState?: number;
  waitingForHold?: number;
  holdStateWanted?: number;
  relatedCall?: number;
  isFirstCall?: boolean;
  callSecure?: boolean;
  properties?: CallProperties;
  isOutgoing?: boolean;
  displayNumber: string;
  displayLabel: string;
  dtmfHistory: string;
  isSendingDtmf: boolean;
  isUserTerminated: boolean;
  terminateCause: number;
  analyticsTimestamp?: number;
  existing?: boolean;

  answer(video?: boolean): void;
  hangup(): boolean;
  reject(): boolean;
  deflect(number: string): void;
  blindTransfer(number: string): void;
  attendedTransfer(number: string, video?: boolean): void;
  conference(number: string, video?: boolean): void;
  forceTransfer(): void;
  forceConference(): void;
  completeTransfer(): void;
  cancelTransfer(unholdFirst?: boolean): void;
  hold(on: boolean): void;
  mute(on: boolean): void;
  speakerMute(on: boolean): void;
  getMuteStatus(): void;
  getSpeakerMuteStatus(): void;
  sendDtmf(digits: string, flag?: boolean, muteSpeaker?: boolean, userTyped?: boolean): void;
  enableVideo(on: boolean): void;
  getVideoSources(): readonly number[];
  getVideoSource(): number | undefined;
  setVideoSource(source: number): void;
  getAudioPaths(): readonly number[];
  getAudioPath(): number;
  setAudioPath(path: number): void;
  updateRemoteInformationFromCTI(name: string, number: string): void;
  markLocallyHeld(held: boolean): void;
  muteRinger(): void;
}
