import { convertBase64StringToBinary } from '../app/core/text/bytes.ts';
import { clock } from './device.ts';
import { saveAs } from './files.ts';
import { idle } from './idle.ts';
import { log } from './log.ts';
import { notices } from './notices.ts';
import { openOutside } from './outside.ts';
import { answer, page } from './page.ts';
import { permissions } from './permissions.ts';
import { loadAgain } from './start.ts';

/**
 * Stands in for the native part of the Android app, which the app's platform plugin speaks to on every
 * platform. Operations that the plugin calls only where they are offered are left out.
 */
export const nativePlugin = {
  ...log,
  ...notices,
  ...permissions,
  ...clock,

  makeCall: openOutside,
  saveFile(name: string, base64: string): void {
    let saved = true;
    try {
      saveAs(new Blob([convertBase64StringToBinary(base64)]), name);
    } catch {
      saved = false;
    }
    answer(() => page.ANDROID_PLUGIN?.saveFileCallback?.(saved));
  },
  terminateProcess(restart: boolean): void {
    if (restart) void loadAgain();
  },

  // Nobody may wait for ever for what a browser doesn't have.
  readContacts: () => answer(() => page.kivo.readContacts?.([])),
  readContact: () => answer(() => page.kivo.readContact?.(null)),
  scanBarcode: () => answer(() => page.kivo.barcodeCallback?.('')),

  ...idle(
    false,
    'adjustVolumeControl',
    'bringMainActivityToForeground',
    'checkForCrashLog',
    'closeAppAfterPSPRegistration',
    'davavaInitializeUserAccount',
    'davavaInvokeOnSwipeActionListener',
    'davavaOpenChat',
    'davavaOpenCurrentMeet',
    'davavaSetup',
    'deviceSupportsBatteryOptimizations',
    'getChannelData',
    'getPhoneActiveState',
    'isAndroid10OrAbove',
    'isLaunchedForCallPushEvent',
    'isLaunchedForSipPushEvent',
    'isLocationEnabled',
    'isVorlundSupportingPushOnDevice',
    'nativeCallAvailable',
    'needsRequestIgnoreBatteryOptimizations',
    'overrideLockScreen',
    'removeCrashLogs',
    'resetLaunchForCallPush',
    'sendCallStartedTimeToDavavaMeet',
    'sendDiagnosticsEmail',
    'setAudioPath',
    'setDavavaLocaleStrings',
    'setFerrunTokenAndCloud',
    'setLogMask',
    'setProximityMonitoring',
    'setServerUriAndAuth',
    'setStatusBarHexColour',
    'shouldShowRequestPermissionRationale',
    'startVibration',
    'stopDavavaMeetBannerCallTimer',
    'stopVibration',
    'triggerRequestIgnoreBatteryOptimizations',
    'updateServiceGeofences',
    'writeContact',
  ),
};
