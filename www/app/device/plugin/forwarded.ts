import { forward } from '../../core/bridge/shell.ts';
import { zamPlugin, type ZamPlugin } from './native.ts';

/** Operations that are handed on to the native part as they are, each with its number of arguments. */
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
  davavaOpenCurrentMeet: 0,
});

const questionNames = [
  'checkForCrashLog',
  'nativeCallAvailable',
  'isLocationEnabled',
  'is24HourFormat',
  'currentTimeZone',
  'isLaunchedForSipPushEvent',
  'isLaunchedForCallPushEvent',
  'isVorlundSupportingPushOnDevice',
] as const;

type Questions = {
  [Name in (typeof questionNames)[number]]: () => Promise<ReturnType<ZamPlugin[Name]>>;
};

/** Questions to the native part. It answers at once here, but not on every platform: callers get a promise. */
export const questions = Object.fromEntries(
  questionNames.map((name) => [name, async () => zamPlugin()[name]()]),
) as Questions;
