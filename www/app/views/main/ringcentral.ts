import { build } from '../../core/build.ts';
import { kivo } from '../../core/kivo.ts';
import { Locale } from '../../core/locale.ts';
import { openAppOrAddress } from '../../core/bridge/desktop-shell.ts';
import { autoDismissToast } from '../../widgets/notices/notices.ts';

/** Opens the outside app at the place that the type names. */
export function startRingCentralApp(type: string): void {
  autoDismissToast(Locale.S.RingCentralAppLaunch);
  const { ringCentralApp } = build.settings;
  const link = `rcapp://launch?launchType=${type}`;
  if (!openAppOrAddress(ringCentralApp, link, 'rcapp')) kivo.externalUrl(ringCentralApp);
}
