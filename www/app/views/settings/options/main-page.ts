import { build } from '../../../core/build.ts';
import { Locale } from '../../../core/locale.ts';
import { METRICS } from '../../../core/view/metrics.ts';
import { isRayBaumActivated } from '../../../server/user/gates.ts';
import { USER } from '../../../server/user/index.ts';
import type { IconName } from '../../../widgets/icon.ts';
import { SettingsPage } from '../builder/page.ts';
import { addCallOptions } from './calls.ts';
import { addCloudOptions } from './cloud.ts';
import type { Context } from './context.ts';
import { addGeneralOptions } from './general.ts';
import { addHeaderRows } from './header.ts';
import { addAccountOptions } from './sip.ts';
import { addVoicemailGroup, addVoicemailSection } from './voicemail.ts';

/** The sections, with all the pages of rows behind them. */
export function buildMainPage(context: Context): SettingsPage {
  const { S } = Locale;
  const page = new SettingsPage();
  const isDesktop = METRICS.STATIC_LAYOUT;
  const isFull = !USER.isBasicUser();
  const online = (icon: IconName) => ({ icon, disabled: context.isOffline });

  if (!isDesktop) addHeaderRows(page);
  addGeneralOptions(page.addSubPage(S.General, { icon: 'settings' }), context);
  if (context.isExtended) addAccountOptions(page.addSubPage(S.AccountOpt, online('person')));
  if (isDesktop) addVoicemailSection(page, context);
  if (isFull) {
    const calls = page.addSubPage(isDesktop ? S.CallSettings : S.PhoneSettings, online('call'));
    addCallOptions(calls, context);
    if (!isDesktop) addVoicemailGroup(calls, context);
  }

  if (isRayBaumActivated()) page.addViewOption(S.EmergencyLocation, { view: 'RayBaum' }, online('warning'));
  if (USER.isPresencePrivacyActivated())
    page.addViewOption(S.PresencePrivacy, { view: 'whiteList' }, online('lock'));
  if (isFull) page.addViewOption(S.ManageStatus, { view: 'statuses' }, online('presence'));
  if (!build.browser && !isDesktop)
    page.addViewOption(S.Locations, { view: 'selectLocation' }, online('location'));
  if (isFull && context.calendar.exists) {
    context.calendar.addTo(page.addSubPage(S.CalendarIntegration, online('calendar')));
  }
  if (isFull) page.addViewOption(S.Schedules, { view: 'schedules' }, online('clock'));
  addCloudOptions(page);
  page.addViewOption(S.About, { view: 'aboutSettings' }, { icon: 'info' });
  return page;
}
