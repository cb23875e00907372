import { build } from '../../core/build.ts';
import { kivo } from '../../core/kivo.ts';
import { Locale } from '../../core/locale.ts';
import { DialogUtils } from '../../widgets/dialog-utils.ts';

/** Desktop shells open an app by its scheme or, where it is missing, the address. */
interface DesktopShell {
  externalAppOrUrl?(address: string, appAddress: string, scheme: string, flag: boolean): void;
}

/** Opens the outside app at the place that the type names. */
export function startRingCentralApp(type: string): void {
  DialogUtils.autoDismissToast(Locale.S.RingCentralAppLaunch);
  const { ringCentralApp } = build.settings;
  if (build.osx || build.win10) {
    const link = `rcapp://launch?launchType=${type}`;
    (kivo as DesktopShell).externalAppOrUrl?.(ringCentralApp, link, 'rcapp', true);
  } else {
    kivo.externalUrl(ringCentralApp);
  }
}
