import { forward } from '../bridge/shell.ts';
import { zamPlugin, type ZamPlugin } from './native.ts';

/** Handed on to the native part as they are, by their number of arguments. */
export const forwarded = forward(zamPlugin, {
  log: 3,
  setLogMask: 1,
  clearLogFiles: 0,
  purgeNotifications: 0,
  startVibration: 0,
  stopVibration: 0,
  adjustVolumeControl: 1,
  setAudioPath: 1,
  setStatusBarHexColour: 1,
  isAndroid10OrAbove: 0,
  resetLaunchForCallPush: 0,
  closeAppAfterPSPRegistration: 0,
  setServerUriAndAuth: 2,
  sendCallStartedTimeToDavavaMeet: 1,
  stopDavavaMeetBannerCallTimer: 0,
  davavaOpenCurrentMeet: 0,
});

type Question =
  | 'checkForCrashLog'
  | 'nativeCallAvailable'
  | 'isLocationEnabled'
  | 'is24HourFormat'
  | 'currentTimeZone'
  | 'isLaunchedForSipPushEvent'
  | 'isLaunchedForCallPushEvent'
  | 'isVorlundSupportingPushOnDevice';

/** Answered at once here, but not on every platform: callers get a promise. */
const asked =
  <Name extends Question>(name: Name) =>
  async (): Promise<ReturnType<ZamPlugin[Name]>> =>
    zamPlugin()[name]() as ReturnType<ZamPlugin[Name]>;

export const questions = {
  checkForCrashLog: asked('checkForCrashLog'),
  nativeCallAvailable: asked('nativeCallAvailable'),
  isLocationEnabled: asked('isLocationEnabled'),
  is24HourFormat: asked('is24HourFormat'),
  currentTimeZone: asked('currentTimeZone'),
  isLaunchedForSipPushEvent: asked('isLaunchedForSipPushEvent'),
  isLaunchedForCallPushEvent: asked('isLaunchedForCallPushEvent'),
  isVorlundSupportingPushOnDevice: asked('isVorlundSupportingPushOnDevice'),
};
