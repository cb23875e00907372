import { build } from '../../../core/build.ts';
import { Locale, type TextKey } from '../../../core/locale.ts';
import { IS_DESKTOP_CLIENT } from '../../../core/platform.ts';
import type { NoticeName } from '../../../core/settings/paths.ts';
import { slots } from '../../../core/slots.ts';
import { PUSH_HANDLER } from '../../../cloud/push/index.ts';
import { isGroupPickupCall, isRayBaumActivated } from '../../../server/user/gates.ts';
import { USER } from '../../../server/user/index.ts';
import type { SettingsPage } from '../builder/page.ts';

interface Notice {
  kind: NoticeName;
  label: TextKey;
  isOffered: boolean;
  rings?: boolean;
}

function notices(): Notice[] {
  const isWhole = !USER.isTelephonyOnlyMode();
  return [
    { kind: 'chat', label: 'NotifyOnChat', isOffered: isWhole },
    { kind: 'chat_preview', label: 'NotifyOnChatPreview', isOffered: isWhole && build.ios },
    { kind: 'missedcall', label: 'NotifyOnMissedCall', isOffered: true },
    { kind: 'voicemail', label: 'NotifyOnVoicemail', isOffered: true },
    { kind: 'fax', label: 'NotifyOnFax', isOffered: isWhole },
    { kind: 'incoming', label: 'NotifyOnIncomingCall', isOffered: isWhole, rings: true },
    { kind: 'locationChange', label: 'NotifyOnLocationChange', isOffered: isWhole && isRayBaumActivated() },
    {
      kind: 'requestpresence',
      label: 'NotifyOnPresenceRequest',
      isOffered: USER.isPresencePrivacyActivated(),
    },
    { kind: 'pickupcall', label: 'NotifyOnPickupCall', isOffered: isGroupPickupCall(), rings: true },
  ];
}

export function addNotificationOptions(page: SettingsPage): void {
  for (const notice of notices()) if (notice.isOffered) addNotificationOption(page, notice);
}

function addNotificationOption(page: SettingsPage, { kind, label, rings }: Notice): void {
  const { S } = Locale;
  const key = `notify.${kind}` as const;
  const addDetail = (text: string, name: 'flashtaskbar' | 'audibleRinging') =>
    page.addSettingsOption(text, { key: `${key}.${name}`, initial: true, indented: true });
  const flashes = build.win10 || build.osx;

  if (flashes || (rings && IS_DESKTOP_CLIENT)) page.addBlankOption();
  page.addSettingsOption(S[label], { key, initial: true, onChange: (on) => tellPushServices(kind, on) });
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
