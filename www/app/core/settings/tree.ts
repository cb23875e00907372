import type { RingGroup } from '../../presence/ring-groups.ts';
import type { Refusal } from '../../server/settings/refused.ts';
import type { TopValues } from './paths.ts';

/** A value that the user or the administrator may see and change, depending on its access mask. */
export interface SettingRecord<T = unknown> {
  value: T;
  /** The access mask. In a configuration it may be a text. */
  access?: number | string;
  checkType?: string;
  userChanged?: boolean;
}

/** Setting records by their names, as a configuration brings them. */
export type Section = Record<string, SettingRecord>;

/** The ids of two statuses, -1 for none: the one that is set for now, and the one to return to. */
export interface StatusMemory {
  busyState: number;
  idleState: number;
  /** The id of the status that was created for calls. */
  defaultBusyState?: number;
}

/** The softphone's stack as it was last configured. */
interface StackSettings {
  disabled?: boolean;
  loglevel?: number;
  global?: string;
  slot0?: string;
  claimId?: string;
  sipPhoneId?: number | string;
}

/** The account on the client service server, and those of the softphone at the call server and by its gateway. */
export type AccountSections = Partial<Record<'zam' | 'pbx' | 'quorrel' | 'voicemail', Section>>;

type TopRecords = { [Name in keyof TopValues]?: SettingRecord<TopValues[Name]> };

/** The tree of all settings: plain values that models keep for themselves, and setting records at dotted paths. */
export interface SettingsTree extends TopRecords {
  /** From the configuration. `provisioned` has an unchanged copy of it. */
  general?: Section;
  accounts?: { name_of_account?: AccountSections };
  provisioned?: SettingsTree;
  /** Set from the arrival of a configuration until the first sync after the restart. */
  applyingConfig?: boolean;
  configRequestUrl?: string;
  /** In ms since 1970. 0 means that a newer configuration is wanted. */
  configDownloadDate?: number;
  /** Used once the server refuses the old password. */
  newPassword?: string | null;
  nextHost?: string;
  nextUser?: string;
  nextPass?: string;
  accountIsLDAP?: boolean;
  invalidCredsCache?: Record<string, Refusal>;
  settingsUnlocked?: boolean;

  notify?: Section;
  seenWalkthrough?: Section;
  selectedCallthrough?: Section;
  fixed?: { notifyIncoming?: boolean | SettingRecord };

  // Never read by the app: see `defaults.ts`.
  nfyConnectionDown?: boolean;
  nfyMissedCall?: boolean;
  nfyChatMessage?: boolean;
  nfyChatMessagePreview?: boolean;
  nfyStatusChanged?: boolean;
  nfyVoiceMail?: boolean;
  nfyFax?: boolean;

  // The installation
  /** A mask of levels. */
  logLevel?: number;
  licenseAccepted?: boolean;
  ftueComplete?: boolean;
  ignoreAndroidBatteryOptimizationsRequested?: boolean;
  wspSKeyRandom?: string;
  previousClientVersion?: string;
  previousServerVersion?: string;
  prevClientVersionPostLogin?: string;
  seenClientUpdateToast?: boolean;
  /** Whether the client is a phone only. */
  to_flag?: boolean;

  // Calls
  /** The ids of the phones that dial; 0 leaves the choice to the status. */
  callUsing?: number | string;
  callUsingOverride?: number | string;
  callUsingType?: string;
  brantlowMode?: boolean;
  defaultCallingMode?: number;
  fullCTIEnabled?: boolean;
  earlyHoldOnGsm?: boolean;
  useDeviceRingtone?: boolean;
  audioPathSettingEnabled?: boolean;
  ringAudioPath?: number;
  vmAudioPath?: number;
  callFloaterEnabled?: boolean;
  lastDialledNum?: string;
  /** In ms since 1970. Missed calls up to then have been counted. */
  callHistoryTS?: number;
  /** -1 means the account's own. */
  vmNumber?: number | string;
  voiceMailServer?: string;
  noVoicePin?: boolean;

  // The softphone
  /** The line's position in the server's list, -1 for none. */
  selectedSipIndex?: number;
  readySoftphoneTaken?: boolean;
  sipClaimId?: string;
  /** Whether this device has had its line, or the user was asked whether to take it over from another device. */
  lineOffered?: boolean;
  pspSettings?: StackSettings;
  defaultCameraId?: string;
  defaultCameraName?: string;
  defaultInputAudioId?: string;
  defaultInputAudioName?: string;
  defaultOutputAudioId?: string;
  defaultOutputAudioName?: string;

  // Statuses and ring groups
  nativePhoneBusy?: boolean;
  nativePhoneBusyState?: StatusMemory;
  awayLockedState?: StatusMemory;
  /** In minutes, -1 for never. */
  setAwayAfter?: number;
  statusTab?: number;
  /** The password for the calendar's server. */
  calendarIntegration?: string;
  _globalToggle?: boolean;
  _groupList?: RingGroup[];
  getGroupPresenceFromSettings?: boolean;

  // People and chat
  databaseVersions?: Partial<Record<'corp_contacts' | 'device_contacts' | 'chat_history', number>>;
  generalStoreClearFailed?: boolean;
  /** The ids of contacts that the directory's sync still has to fetch. */
  contactsToPull?: string[][];
  corpSearchString?: string;
  contactSrc?: Record<string, boolean>;
  defaultIMProvider?: boolean;
  chatReturnKeySends?: boolean;
  /** Only where the server has no keystore for the shortcuts. */
  shortcuts?: readonly unknown[];
}

/**
 * Replaced as a whole on a reset and by a new configuration. Always read it through this binding, and don't keep
 * a part of it.
 */
export let settings: SettingsTree = {};

export function replaceSettings(tree: SettingsTree): void {
  settings = tree;
}
