import { Locale } from '../../../core/locale.ts';
import { LOG } from '../../../core/log.ts';
import { isOn } from '../../../core/settings/lookup.ts';
import { slots } from '../../../core/slots.ts';
import { SETTINGS } from '../../../server/settings/index.ts';
import type { SettingsPage } from '../builder/page.ts';
import { switchTo } from '../builder/values.ts';
import type { Context } from './context.ts';

const KEY = 'launch_app_on_start';

/** Whether the system starts the app. An administrator's setting is applied to the system first. */
export async function readAutoStart(): Promise<boolean | undefined> {
  const actual = await slots.PLATFORM_PLUGIN?.launchOnStartStatus();
  const wanted = SETTINGS.getAdminSettings().enableAutoStart ?? actual;
  if (wanted !== actual) {
    LOG.i('settings', `The system's auto start is ${actual}, the administrator's ${wanted}`);
    slots.PLATFORM_PLUGIN?.launchOnStart(wanted);
  }
  return wanted;
}

export function addAutoStart(page: SettingsPage, context: Context): void {
  page.addSettingsOption(Locale.S.LaunchOnStart, {
    initial: context.autoStart ?? isOn(KEY),
    disabled: SETTINGS.IsAutoStartAdminControlled(),
    onChange(on) {
      LOG.i('settings', on ? 'launch app on start' : 'Do not show the app on start up');
      context.autoStart = on;
      switchTo(KEY, on);
      slots.PLATFORM_PLUGIN?.launchOnStart(on);
    },
  });
}
