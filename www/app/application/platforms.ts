import { USER } from '../server/user/index.ts';
import { SETTINGS } from '../server/settings/index.ts';
import { settings } from '../core/settings/tree.ts';
import { build } from '../core/build.ts';
import { kivo } from '../core/kivo.ts';
import { LOG } from '../core/log.ts';
import { slots } from '../core/slots.ts';
import type { StartCall } from './start.ts';
import { fromJson } from '../core/utils/records.ts';

/** Operations that only the macOS and iOS shells have. */
interface AppleShell {
  setCustomUserAgent?(name: string): void;
  setStatusBarStyle?(style: 'light'): void;
  disableBounce?(): void;
}
const appleShell = kivo as AppleShell;

/** What single platforms do before the settings are read. */
export function beforeSettings({ staticData }: StartCall): void {
  if (build.win10) build.win7 = windowsVersion(staticData) === 7;
  if (build.osx) appleShell.setCustomUserAgent?.('VEZodarevUvodizUru');
}

function windowsVersion(staticData: string): unknown {
  return Object(fromJson(staticData)).winVersion;
}

/** A phone's call link may ask to dial at once; the softphone then takes the call. */
function isDirectCallTo(request: string): boolean {
  const prefix = 'dravix://call?';
  try {
    const text = decodeURIComponent(request);
    return text.includes(prefix) && /mode=direct/i.test(text.replace(prefix, ''));
  } catch {
    return false;
  }
}

/** What single platforms take from the settings. */
export function afterSettings({ openRequest }: StartCall): void {
  if (build.ios && isDirectCallTo(openRequest)) {
    SETTINGS.set('general.use_softphone', true);
    LOG.i('App', 'calltoDirect setting softphone to true ');
  }
  if (build.win10) {
    const telephonyOnly = !USER.isBasicUser() && USER.isTelephonyOnlyMode();
    LOG.d('App', `setTelephonyMode(${telephonyOnly})`);
    kivo.setTelephonyMode(telephonyOnly);
  }
}

/**
 * What single platforms do at the end of the start. The choice of audio paths is on, unless Windows' command line
 * switches it off.
 */
export function afterStart({ loadUrl }: StartCall): void {
  if (!build.win10) return;
  settings.audioPathSettingEnabled = !loadUrl.includes('--disable audiopathsetting');
  if (settings.ringAudioPath === 3) {
    settings.ringAudioPath = 4;
    LOG.i('Settings', 'Ringtone Path set to:4');
  }
  void SETTINGS.save();
  void slots.PLATFORM_PLUGIN?.disableGPUStatus().then(() => LOG.i('CEF#', 'disabled'));
}

export function styleStatusBar(): void {
  if (!build.ios) return;
  const { OJ, version } = kivo.platformData;
  if (Number(OJ) >= 7) appleShell.setStatusBarStyle?.('light');
  if (Number(version) > 4) appleShell.disableBounce?.();
}

/** An iOS shell takes the device's identifier from the first of the facts that it gave itself. */
export async function identifyDevice(): Promise<void> {
  if (!build.ios) return;
  const facts = (await slots.PLATFORM_PLUGIN?.deviceInfo()) ?? '';
  const [first, second] = facts.split(';');
  const identifier = first?.split(':')[1];
  if (identifier && second !== undefined) slots.PLATFORM_PLUGIN?.setDeviceIdentifierString(identifier);
  LOG.i('Device', facts);
}
