import type { ImportCredentials } from '../../deploy/import/credentials.ts';
import { ERROR } from '../../deploy/import/failure.ts';
import { zamPlugin } from './native.ts';

const idleNames = [
  'init',
  'initNetworkListener',
  'checkNetworkConnection',
  'wspCallback',
  'registerHotkey',
  'deregisterHotkey',
  'deregisterAllHotkeys',
  'launchOnStart',
  'disableGPU',
  'updateStatus',
  'notifyLogLevel',
  'awayCallback',
  'wakeCallback',
  'openRemote',
  'runScreenSaverTimeout',
  'hideMainWindow',
  'exitApp',
  'cancelClientUpdate',
  'foregroundApp',
  'showClient',
  'setDefaultIMProvider',
  'defaultIMProvider',
  'getDefaultIMProvider',
  'playback',
  'stopPlayback',
  'jabraSDKSend',
  'updateAudioPathSetting',
  'selectAVDevice',
  'manageBadges',
  'locationServicesEnabled',
  'makeLogArchive',
  'getPhoneActiveState',
  'setVoicemailSettings',
  'getCurrentPosition',
  'stopSound',
  'davavaLeaveMeet',
  'joinVoip',
  'leaveVoip',
  'enableVoiceInMeeting',
  'disableVoiceInMeeting',
  'setLocale',
  'refreshNewSettings',
  'setDeviceIdentifierString',
  'clearAllNotifications',
  'flashTaskbar',
  'clearFlashTaskbar',
  'throwError',
  'moveWindow',
  'openMeetInBrowser',
  'setupJabraSDK',
  'jabraMsgReceived',
  'setIncomingEHDUNotification',
  'setVoicemailOutputDevices',
  'startProxyServer',
  'registerEventHandler',
  'handleEvent',
  'startRecording',
  'setShowDravixOption',
  'setMainWindowCloseButton',
  'setMainWindowStyle',
  'cleanSockets',
] as const;

type Values = unknown[];

/** Calls an operation of the native part if that has it, as a desktop's does. */
function ask(name: string, ...values: Values): unknown {
  return (zamPlugin() as unknown as Record<string, Function | undefined> | undefined)?.[name]?.(...values);
}

const whereOffered =
  (name: string) =>
  (...values: Values): undefined =>
    void ask(name, ...values);

const idleOperations = Object.fromEntries(idleNames.map((name) => [name, whereOffered(name)])) as Record<
  (typeof idleNames)[number],
  ReturnType<typeof whereOffered>
>;

const resolved =
  <Value>(value: Value) =>
  async (..._values: Values): Promise<Value> =>
    value;

/** Only iOS keeps such values, and it takes the value before its key. */
const noMemory = resolved('Plugin not suppoted for this platform');

/** Operations of other platforms' plugins, with answers for this one, so that callers needn't check the platform. */
export const elsewhere = {
  ...idleOperations,

  onStart: resolved(undefined),
  replaySavedChatMessages: resolved(undefined),
  stopRecording: async (...values: Values) => whereOffered('stopRecording')(...values),
  waitForDeviceContacts: resolved(null),
  /** Fields separated by ";", each a name, ":" and a value. */
  deviceInfo: resolved<string | null>(null),
  getWindowSize: async (name: string) => ((await ask('getWindowSize', name)) ?? null) as WindowPlace | null,
  launchOnStartStatus: async (): Promise<boolean> => Boolean(ask('launchOnStartStatus')),
  disableGPUStatus: resolved(false),
  isAppUpdateAllowed: resolved(false),
  nativeEmailAvailable: resolved(true),
  /** A list as JSON text. */
  getAVDevices: async (): Promise<string> => String((await ask('getAVDevices')) ?? '[]'),
  applicationBadgeValue: resolved<number | ''>(''),
  // oxlint-disable-next-line prefer-promise-reject-errors -- hosts know the code
  importUser: (): Promise<ImportCredentials> => Promise.reject({ code: ERROR.IMPORT_NOT_SUPPORTED }),

  saveInMemValue: noMemory,
  getInMemValue: noMemory,
  deleteInMemValue: noMemory,

  getWsp: (): Record<string, never> => ({}),
  playSound: (..._values: Values): number => -1,
  isG729Disabled: (): boolean => true,
  isNotificationToastEnabled: (): boolean => false,
};

interface WindowPlace {
  left: number;
  top: number;
  width: number;
  height: number;
  isMaximized: boolean;
}
