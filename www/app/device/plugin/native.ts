import type { AnswerSlot } from '../../core/bridge/answers.ts';
import { LOG } from '../../core/log.ts';
import { fromJson } from '../../core/utils/records.ts';

/**
 * The native part of the phone app. It answers at once, or later by calling a member of `kivo` or of the
 * plugin; those members are named here. Records travel as JSON text.
 */
export interface ZamPlugin {
  /** 0 debug, 1 verbose, 2 info, 3 warning, 4 error. */
  log(level: number, tag: string, text: string): void;
  setLogMask(mask: number): void;
  clearLogFiles(): void;
  checkForCrashLog(): boolean;
  removeCrashLogs(): void;
  /** A record with the archive's `fileName`, or with an `error`. */
  makeLogArchive(): string;
  sendDiagnosticsEmail(subject: string, body: string, attachLogs: boolean, to: string, copyTo: string): void;

  /** Answered by `kivo.readContacts`. */
  readContacts(): void;
  /** Answered by `kivo.readContact`. */
  readContact(id: string): void;
  writeContact(contact: string): boolean;

  makeNotification(type: string, id: number, title: string, text: string, options: string): void;
  clearNotification(type: string, id: number): void;
  purgeNotifications(): void;
  startVibration(): void;
  stopVibration(): void;

  /** Takes a "tel:" address. */
  makeCall(address: string): void;
  nativeCallAvailable(): boolean;
  /** Whether the phone itself is in a call. Changes come through `phoneStateChanged` of the plugin. */
  getPhoneActiveState(): boolean;
  setProximityMonitoring(on: boolean): void;
  adjustVolumeControl(on: unknown): void;
  setAudioPath(path: unknown): void;
  overrideLockScreen(on: boolean): void;
  bringMainActivityToForeground(): void;
  terminateProcess(restart: boolean): void;
  setStatusBarHexColour(colour: string): void;

  hasPermissions(names: readonly string[]): boolean;
  /** Answered by `kivo.permissionsCallback`. */
  requestUserPermissions(names: readonly string[], code: number): void;
  shouldShowRequestPermissionRationale(name: string): boolean;
  isAndroid10OrAbove(): boolean;

  updateServiceGeofences(restUri: string, auth: string, geofences: string): void;
  isLocationEnabled(): boolean;
  needsRequestIgnoreBatteryOptimizations(): boolean;
  triggerRequestIgnoreBatteryOptimizations(): void;
  deviceSupportsBatteryOptimizations(): boolean;

  is24HourFormat(): boolean;
  currentTimeZone(): string;
  getChannelData(): string;

  isLaunchedForSipPushEvent(): boolean;
  isLaunchedForCallPushEvent(): boolean;
  isVorlundSupportingPushOnDevice(): boolean;
  resetLaunchForCallPush(): void;
  closeAppAfterPSPRegistration(): void;
  setServerUriAndAuth(uri: string, auth: string): void;
  setFerrunTokenAndCloud(token: string, cloud: string): void;

  /** Answered by `kivo.barcodeCallback`. */
  scanBarcode(): void;
  /** Takes Base64. Answered by `saveFileCallback` of the plugin. */
  saveFile(name: string, data: string): void;

  /** Reports through `onDavavaResult` of the plugin. */
  davavaSetup(a: unknown, b: unknown, c: unknown, d: unknown, e: unknown, f: unknown): void;
  davavaInitializeUserAccount(
    token: string | null,
    firstName: string | null,
    lastName: string | null,
    d: unknown,
    e: unknown,
    pictureUrl: string | null,
  ): void;
  davavaOpenChat(binderId: string, mode: number): void;
  davavaInvokeOnSwipeActionListener(action: number): void;
  setDavavaLocaleStrings(minimizeSharing: string, returnToCall: string): void;
  sendCallStartedTimeToDavavaMeet(time: number): void;
  davavaOpenCurrentMeet(): void;
  // Not every native part has these.
  stopDavavaMeetBannerCallTimer?(): void;
  blockDavavaVoip?(on: unknown): void;
  davavaUnlinkAccount?(): void;
  davavaJoinMeet?(meetId: string | null, displayName: string | null): void;
  davavaStartMeet?(meetId: string | null): void;
  davavaSetSupportedMeetAudio?(a: unknown, b: unknown): void;
}

const host = globalThis as unknown as { zamPlugin: ZamPlugin };

/** Looked up at each call: the native part puts it on the window in its own time. */
export const zamPlugin = (): ZamPlugin => host.zamPlugin;

/** Sends a request whose answer comes through the slot. */
export const ask = <Answer>(slot: AnswerSlot<[Answer]>, send: () => void): Promise<Answer> =>
  new Promise((resolve, reject) => slot.request(send, resolve, reject));

/** Reads an answer. Malformed text gives no value. */
export function parseAnswer(operation: string, text: string): unknown {
  const answer = fromJson(text);
  if (answer === undefined) LOG.e('JSON parse error', `${operation} gave no JSON`);
  return answer;
}
