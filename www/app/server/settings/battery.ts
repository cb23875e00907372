import { Locale } from '../../core/locale.ts';
import { LOG } from '../../core/log.ts';
import { slots } from '../../core/slots.ts';
import { DialogUtils } from '../../widgets/dialogs/dialog-utils.ts';

/** Android stops calls and messages of an app that it puts to sleep; the user may exempt this one. */
export function checkAndroidBatteryOptimization(): void {
  const plugin = slots.ANDROID_PLUGIN;
  const needed = plugin?.needsRequestIgnoreBatteryOptimizations() ?? false;
  LOG.d('settings', `needsRequestIgnoreBatteryOptimizations: ${needed}`);
  if (needed) {
    DialogUtils.showToast(
      Locale.S.IgnoreBatteryOptimizationsNeededToastPart1,
      Locale.S.IgnoreBatteryOptimizationsNeededTitle,
      { onClose: () => plugin?.triggerRequestIgnoreBatteryOptimizations() },
    );
  } else {
    DialogUtils.showToast(
      Locale.S.BatteryOptimizationsIgnoredAlreadyToast,
      Locale.S.SystemBatteryOptimization,
    );
  }
}
