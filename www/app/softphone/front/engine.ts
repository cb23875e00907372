import * as webCalls from '../web/control.ts';
import * as webLine from '../web/engine.ts';
import { isUsingWebPSP } from './state.ts';

/**
 * What carries the calls: the web softphone, or the host's stack. It names calls by their local id and reports
 * through `setStackState`, the call records and `finishCall`. An engine lacks what its platform doesn't offer.
 */
export interface Engine {
  start(register: boolean): void;
  stop(): void;
  /** Whether a configuration is held, and whether one can be made. */
  holdsConfiguration(): boolean;
  hasValidConfiguration(): boolean;
  rebuildConfiguration(): void;
  /** Hands the configuration to the stack. */
  applyConfiguration?(): void;
  sendLocation(location: string, organisation: string): void;

  makeCall(number: string, video: boolean, isMeeting: boolean): void;
  answerCall(id: number, video: boolean): void;
  /** False when the call is not known. */
  hangupCall(id: number): boolean;
  rejectCall(id: number): boolean;
  deflectCall(id: number, number: string): void;
  blindTransferCall(id: number, number: string): void;
  attendedTransferCall?(id: number, number: string): void;
  conferenceCall(id: number, number: string): void;
  /** These two may give a promise that settles with the answer. */
  forceCompleteTransferCall(id: number): unknown;
  forceCompleteConferenceCall(id: number): unknown;
  completeTransferCall?(id: number): void;
  cancelTransferCall?(id: number, unholdFirst: boolean): void;
  holdCall(id: number, on: boolean): void;
  muteCall(id: number, on: boolean): void;
  speakerMuteCall?(id: number, on: boolean): void;
  getMuteStatus?(id: number): void;
  getSpeakerMuteStatus?(): void;
  sendDtmfToCall(id: number, digits: string, flag: boolean, muteSpeaker: boolean, userTyped: boolean): void;
  enableVideoOnCall?(id: number, on: boolean): void;
  setVideoSource?(id: number, source: number): void;
  setAudioPath?(id: number, path: number): void;
  updateRemoteInformationFromCTI?(id: number, name: string, number: string): void;
  markLocallyHeld?(id: number, held: boolean): void;
  muteRinger?(): void;

  getConfigFromRedirectServer?(authToken: string, authPin: string, configUrl: string): void;
  checkConnection?(url: string, connectionType: number): void;
  downloadDirectoryZip?(url: string, isOldServer: boolean, basicAuth?: string, key?: string): void;
  reregister?(): void;
  onNetworkChange?(state: number): void;
  updateNetworkStatusNow?(): void;
  checkConnectionUpdate?(): void;
  connectPSP?(connect: boolean): void;
  onPhoneInUse?(inUse: boolean): void;
  disableLegacyVoip?(disable: boolean): void;
  didRegisterForRemoteNotificationsWithDeviceToken?(token: string): void;
  listenForPush?(changed?: boolean): void;
  resume?(): void;
  factoryReset?(): void;
}

let native: Engine | null = null;

/** Called at the app's start: the host's stack imports the front, so the front can't import it. */
export function useNativeEngine(stack: Engine): void {
  native = stack;
}

/** The engine in use. None in a browser whose call server takes no web softphone. */
export function engine(): Engine | null {
  return isUsingWebPSP() ? { ...webLine, ...webCalls } : native;
}
