import { build } from '../../../core/build.ts';
import { Locale, type TextKey } from '../../../core/locale.ts';
import { noticeSettings, type NoticeName } from '../../../core/notice-kinds.ts';
import { IS_DESKTOP_CLIENT } from '../../../core/platform.ts';
import { slots } from '../../../core/slots.ts';
import { PUSH_HANDLER } from '../../../cloud/push/index.ts';
import { isGroupPickupCall, isRayBaumActivated } from '../../../server/user/gates.ts';
import { USER } from '../../../server/user/index.ts';
import type { SettingsPage } from '../builder/page.ts';

/** Kinds of notices that exist only for some users. */
const exists: Partial<Record<NoticeName, () => boolean>> = {
  chat_preview: () => build.ios,
  locationChange: isRayBaumActivated,
  requestpresence: () => USER.isPresencePrivacyActivated(),
  pickupcall: isGroupPickupCall,
};

export function addNotificationOptions(page: SettingsPage): void {
  for (const { name, label, rings, callsOnly } of noticeSettings) {
    const isHidden = callsOnly && USER.isTelephonyOnlyMode();
    if (label && !isHidden && exists[name]?.() !== false) addNotificationOption(page, name, label, rings);
  }
}

function addNotificationOption(page: SettingsPage, name: NoticeName, label: TextKey, rings = false): void {
  const { S } = Locale;
  const key = `notify.${name}` as const;
  const addDetail = (text: string, detail: 'flashtaskbar' | 'audibleRinging') =>
    page.addSettingsOption(text, { key: `${key}.${detail}`, initial: true, indented: true });
  const flashes = build.win10 || build.osx;

  if (flashes || (rings && IS_DESKTOP_CLIENT)) page.addBlankOption();
  page.addSettingsOption(S[label], { key, initial: true, onChange: (on) => tellPushServices(name, on) });
  if (flashes) addDetail(build.win10 ? S.FlashTaskbar : S.BounceDockIcon, 'flashtaskbar');
  if (!rings || !IS_DESKTOP_CLIENT) return;
  addDetail(S.AudibleRinging, 'audibleRinging');
  page.addBlankOption();
}

function tellPushServices(kind: string, on: boolean): void {
  slots.IOS_PLUGIN?.refreshNewSettings(kind, String(on));
  PUSH_HANDLER.updateServerSettings();
  if (kind === 'chat') PUSH_HANDLER.updateWZChatPushNotificationSubscription();
}
