import { safeKeys, withFlags, withTexts } from '../../core/utils/records.ts';

export type CallServerKind =
  'VORLUND_7710' | 'VORLUND_8820' | 'KOLBREK_Q8820' | 'KOLBREK_TQ_SEVEN' | 'KOLBREK_Q770';

type Switch = 'enabled' | 'disabled';

/** What the server keeps about the user's account. */
export interface Account {
  /** The user's own entry in the directory. */
  contactID?: string;
  firstName?: string;
  lastName?: string;
  displayName?: string;
  primaryEmail?: string;
  pictureURL?: string;
  sipUserID?: string;
  countryCode?: string;
  timeZone?: string;
  /** "GUESTADDR" marks a guest. */
  addressSubType?: string;
  tenant?: string;
  userProfileId?: string | number;
  resetPasswordOnLogin?: boolean;

  pbxType?: CallServerKind;
  /** Usually numbers with dots between them. */
  pbxSwVersion?: string;
  pbxIP?: string;
  /** The prefix that a clustered call server puts before the numbers of its own node. */
  pbxPNI?: string;
  extensionLength?: number;
  pbxAccessNumbers?: { pbxAccessNumber?: string[] | string | number };
  /**
   * Settings of the one-number service: whether several remote extensions may be in use at once, and whether
   * numbers are shown in the server's form.
   */
  allowMultiplicityInTSS?: boolean;
  numberConversionInTSS?: boolean;
  handoffFeatureCode?: string;
  groupCallPickupFAC?: string;
  sipConferenceFAC?: string;
  notifyPickupGroupCalls?: Switch;
  notificationDelayTime?: number | string;
  softPhone?: string;
  /** The address that receives the softphone's reports about the quality of calls. */
  qvxServerIp?: string;
  qvxPort?: number;
  /** The address of the border gateway by which the client reaches the server. */
  zrgIPAddress?: string;

  voiceMailType?: 'Selvane' | 'DUVO' | 'Embedded' | 'Avst';
  voiceMailbox?: string;
  vmPassword?: string;
  voiceMailNumber?: string;
  voiceMailDID?: string;
  voiceMailServer?: string;

  presencePrivacyEnterpriseSettings?: Switch;
  presencePrivacyAccountSettings?: Switch;
  allowGroupPresenceControl?: boolean;
  globalGroupPresenceControl?: boolean;

  collabServerType?: number;
  collabUsername?: string;
  channelsSettings?: { channelsServiceFlag?: boolean; [field: string]: unknown };
  vorlundMeetingFlag?: boolean;
  ferrunEnabledOnServer?: boolean;
  ferrunGuid?: string;
  ferrunServerMode?: string;

  /** The account's id at the provider of emergency locations, the provider's address and the credential there. */
  heldOrdId?: string;
  raybaumUrl?: string;
  raybaumSecret?: string;
  locationServerType?: string;
  virtualEnvironment?: string;
  internalFqdn?: string;
  e911WarningFlags?: unknown;

  upgradeFromCloud?: string;
  teamworkMode?: boolean;
  sortOrder?: string;
  crossLaunchEnable?: boolean;
  enableAndroidLogoutFlag?: boolean;
  enableSelfDeploymentFlags?: boolean;
  externalLdapSearch?: boolean;

  [field: string]: unknown;
}

/** The app's names for fields that servers spell differently. */
const ourNames = new Map([
  ['jzvczyjIzsayu', 'raybaumSecret'],
  ['zuvServerIp', 'qvxServerIp'],
  ['zuvPort', 'qvxPort'],
  ['qevIntegrated', 'rirIntegrated'],
  ['ulvVersion', 'ruzVersion'],
]);

/** The names in the server's last record. The account is sent and stored under these. */
const theirNames = new Map<string, string>();

/**
 * Fields that stay texts: numbers to dial or compare, and the company's codes at the provider of emergency locations.
 */
const codes = [
  'heldOrdId',
  'raybaumSecret',
  'contactID',
  'sipUserID',
  'pbxPNI',
  'handoffFeatureCode',
  'groupCallPickupFAC',
  'sipConferenceFAC',
  'voiceMailbox',
  'voiceMailNumber',
  'voiceMailDID',
  'vmPassword',
];

const flags = [
  'resetPasswordOnLogin',
  'allowMultiplicityInTSS',
  'numberConversionInTSS',
  'allowGroupPresenceControl',
  'globalGroupPresenceControl',
  'vorlundMeetingFlag',
  'ferrunEnabledOnServer',
  'teamworkMode',
  'crossLaunchEnable',
  'enableAndroidLogoutFlag',
  'enableSelfDeploymentFlags',
  'externalLdapSearch',
];

/** Gives a server's record with the app's names for its fields. */
export function readRecord<T extends object>(received: object): T {
  return renamed(received, (name) => ourNames.get(name) ?? name) as T;
}

/** The length of the longest number that is an extension. Not every server tells. */
export const longestExtension = ({ extensionLength }: Account): number => Number(extensionLength) || 6;

export function readAccount(received: object): Account {
  for (const name of safeKeys(received)) theirNames.set(ourNames.get(name) ?? name, name);
  const account = withFlags(withTexts(readRecord<Account>(received), ...codes), ...flags);
  const { channelsSettings } = account;
  if (channelsSettings) account.channelsSettings = withFlags(channelsSettings, 'channelsServiceFlag');
  return account;
}

export function writeAccount(account: Account): object {
  return renamed(account, (name) => theirNames.get(name) ?? name);
}

function renamed(record: object, nameFor: (name: string) => string): Record<string, unknown> {
  const values = record as Record<string, unknown>;
  return Object.fromEntries(safeKeys(record).map((name) => [nameFor(name), values[name]]));
}
