import type { CalCredentials } from '../../presence/status/calendar.ts';
import { roof } from '../../core/roof.ts';
import { nullFunc } from '../../core/namespace.ts';
import { post } from '../../core/bus.ts';
import { Locale } from '../../core/locale.ts';
import { LOG } from '../../core/log.ts';
import { stringifyError } from '../../core/utils/records.ts';
import { USER } from '../user/index.ts';
import type { AdminSettings } from './admin.ts';
import { DialogUtils } from '../../widgets/dialogs/dialog-utils.ts';

/** Takes over the administrator's decision whether the user's status follows their calendar. */
export function applyCalendarAccess({
  enableCalendarIntegration,
  enableCalendarAdvisory,
}: AdminSettings): void {
  LOG.i(
    'settings',
    `calendar changes modified by server: calendar integration = ${enableCalendarIntegration}advisory = ${enableCalendarAdvisory}`,
  );
  post('calSettingsChangeNotif');
  const credentials = roof.STATUS.getCalCredentials();
  void roof.STATUS.updateCalFeatureAccess({
    calstatusEnabled: enableCalendarIntegration,
    advisoryEnabled: enableCalendarAdvisory === true && credentials?.credValid === true,
    calserverType: credentials?.calserverType,
  }).catch(nullFunc);
}

export function warnWithoutCalendar(): void {
  const credentials = roof.STATUS.getCalCredentials();
  if (credentials && lacksAddress(credentials)) {
    DialogUtils.showToast(Locale.S.NotConfigured, Locale.S.NotConfiguredTitle);
  }
}

export async function updateCalStatusSettings(calendarSettings: object): Promise<void> {
  try {
    await USER.updateCalStatusSettings(calendarSettings);
    LOG.i('statuses', 'Successfully updated calendar status in server');
  } catch (error) {
    LOG.e('statuses', `updateCalStatusSettings() failed: ${stringifyError(error)}`);
    DialogUtils.showToast(Locale.S.FailedToUpdateCalStatus, Locale.S.DravixError);
  }
}

export function lacksAddress({ calserverType, googleCalendarId, primaryEmailAddr }: CalCredentials): boolean {
  return calserverType === 'Google' ? !googleCalendarId : calserverType === 'MSExchange' && !primaryEmailAddr;
}
