import { roof } from '../../core/roof.ts';
import { build } from '../../core/build.ts';
import { kivo } from '../../core/kivo.ts';
import { LOG } from '../../core/log.ts';
import { asList } from '../../core/utils/records.ts';
import { METRICS } from '../../core/view/metrics.ts';
import { compareVersionNumbers, isMinServer } from '../settings/versions/compare.ts';
import { meetings } from './meeting-app.ts';
import { isWZAuthEnable } from '../settings/account.ts';
import { hasStartedAsPhone } from '../settings/admin.ts';
import { settings } from '../../core/settings/tree.ts';
import { isColleague } from '../../store/contacts/colleague.ts';
import { hasAccount, held, user } from './state.ts';

// What the user may do, and how the client runs for them. Screens ask at every redraw, so the answers come from
// memory.

/** Somebody whose presence a screen wants to ask for or to show. */
export interface Watched {
  login?: string;
  isExternal?: boolean;
  _isPersonal?: boolean;
  [field: string]: unknown;
}

export function hasLicense(feature: string): boolean {
  return Boolean(held.rights && Object.hasOwn(held.rights, feature));
}

/** Whether the user has the smallest feature profile. */
export function isBasicUser(): boolean {
  return hasLicense('DefaultFeatureProfile');
}

/** Whether the Windows client is a small window for calls only. Without the server, the last known choice holds. */
export function isTelephonyOnlyMode(): boolean {
  if (!build.win10) return false;
  const asBefore = kivo.app.launchedWithoutServer && settings.to_flag;
  return Boolean(asBefore || hasStartedAsPhone());
}

export function isGuestUser(): boolean {
  return user.account.addressSubType === 'GUESTADDR';
}

/** Whether the user takes part in team channels only as a guest. */
export function isDavavaGuest(): boolean {
  if (isTelephonyOnlyMode() || !hasAccount() || !isDesktop()) return false;
  const { channelsSettings } = user.account;
  const hasNoChannels = channelsSettings && !channelsSettings.channelsServiceFlag;
  return isGuestUser() || Boolean(hasNoChannels && roof.DAVAVA.isEnabled());
}

/** Whether the client takes part in the server's chat at all, as it tells at the login. */
export function isChatEnabled(): boolean {
  return !isTelephonyOnlyMode() && (hasLicense('Chat') || (isDesktop() && isBasicUser()));
}

/** Whether the user may begin chats. Until the rights are known, they may. */
export function mayChat(): boolean {
  return !user.features || Boolean(user.features.Chat);
}

export function isSmartStatusEnabled(): boolean {
  return hasLicense('SmartStatus');
}

export function isAdhocConfEnabled(): boolean {
  return (
    mayConfer() &&
    METRICS.STATIC_LAYOUT &&
    Boolean(user.account.primaryEmail) &&
    // With the conferencing server tied in, only an empty name there means no.
    (user.rirIntegrated ? user.account.collabUsername !== '' : !user.cloudServiceProvider)
  );
}

export function isAdhocConfForColocated(): boolean {
  return mayConfer() && !user.rirIntegrated;
}

function mayConfer(): boolean {
  return !isTelephonyOnlyMode() && hasLicense('Collaboration') && isMinServer('8.1') && !isWZAuthEnable();
}

export function isBrantlowEnabled(): boolean {
  return hasLicense('Brantlow');
}

export function isTelephonyPresenceEnabled(): boolean {
  return !kivo.app.launchedWithoutServer && hasLicense('Presence');
}

export function isVisualVoiceMailEnabled(): boolean {
  return hasLicense('VisualVoiceMail');
}

export function isCallLogEnabled(): boolean {
  return ['DesktopWeb', 'DeskPhone', 'SoftPhone'].some(hasLicense);
}

/** Whether the user may call with this client itself. */
export function isPspEnabled(): boolean {
  return hasLicense(isDesktop() ? 'SoftPhone' : 'SIPMobile');
}

export function isAcceptingChats(): boolean {
  const available = user.presence?.notification?.availabilities?.availability ?? [];
  return !isTelephonyOnlyMode() && isTelephonyPresenceEnabled() && available.includes('AvailableIM');
}

export function hasCallFeature(): boolean {
  return hasAccount();
}

/** Whether the call server has access numbers, by which it connects mobile phones. */
export function isCallthroughEnabled(): boolean {
  const enabled = asList(user.account.pbxAccessNumbers?.pbxAccessNumber).length > 0;
  LOG.d('User', `callThroughEnabled: ${enabled}`);
  return enabled;
}

/** Whether the account chooses its caller's number freely; false for those who choose from a list. */
export function isFlexibleCLIActivated(): boolean {
  const hasDesk = user.destinations?.some(({ type }) => type === 'DeskPhone' || type === 'EHDU');
  const hasList = user.account.pbxType === 'VORLUND_7710' && isMinServer('9.2.0.10') && hasDesk;
  return !hasList || isBasicUser();
}

/** Whether the user can switch between their own numbers. */
export function isTqSevenFlexibleCLIActivated(): boolean {
  const { pbxType, pbxSwVersion } = user.account;
  // Call servers may add a build's name to the numbers.
  const [release] = /^\d+(\.\d+)*/.exec(String(pbxSwVersion)) ?? [];
  return (
    pbxType === 'KOLBREK_TQ_SEVEN' &&
    Boolean(release) &&
    isMinServer('9.3') &&
    !isBasicUser() &&
    compareVersionNumbers(release!, '7.3.1') >= 0
  );
}

export function isPresencePrivacyActivated(): boolean {
  return isMinServer('9.0') && user.account.presencePrivacyEnterpriseSettings === 'enabled' && !isBasicUser();
}

/** Whether the contact hides their presence and the user can ask to see it. */
export function isRequestPresenceVisible(contact?: Watched | null): boolean {
  if (!contact || !isColleague(contact) || !isPresencePrivacyActivated()) return false;
  const presence = roof.PRESENCE.getCachedPresence(contact);
  return presence?.notification?.presencePrivacyValue === 'true';
}

/** Whether the user hides their presence and can share it with the contact. */
export function isPresenceContextualActionRequired(contact?: Watched | null): boolean {
  return (
    Boolean(contact) &&
    isColleague(contact!) &&
    contact!.login !== user.contact?.login &&
    user.account.presencePrivacyAccountSettings === 'enabled' &&
    isPresencePrivacyActivated()
  );
}

export function isMeetingAppActivated(): boolean {
  return METRICS.STATIC_LAYOUT && ((hasMeetingApp() && !isBasicUser()) || showsMeetingApp());
}

export function canShowMeetingAppHelp(): boolean {
  return hasMeetingApp() || showsMeetingApp();
}

function hasMeetingApp(): boolean {
  return Boolean(user.account.ferrunGuid && user.account.vorlundMeetingFlag);
}

function showsMeetingApp(): boolean {
  return meetings.isActivated;
}

export function isCloudUpdateAllowed(): boolean {
  return build.win10 && user.account.upgradeFromCloud === 'true';
}

function isDesktop(): boolean {
  return build.browser || build.osx || build.win10;
}
