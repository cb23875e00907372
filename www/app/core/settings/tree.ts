import type { RingGroup } from '../../presence/ring-groups.ts';
import type { Refusal } from '../../server/settings/refused.ts';
import type { TopValues } from './paths.ts';

/** A value that the user or the administrator may see and change, as its access mask says. */
export interface SettingRecord<T = unknown> {
  value: T;
  /** As text where a configuration has brought it. */
  access?: number | string;
  checkType?: string;
  userChanged?: boolean;
}

/** Setting records by their names, as a configuration brings them. */
export type Section = Record<string, SettingRecord>;

/** Ids of statuses, -1 for none: the one that holds for the time being, and the way back. */
export interface StatusMemory {
  busyState: number;
  idleState: number;
  /** The one that was made for calls. */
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

/** The settings tree: plain values that models keep for themselves, and setting records at dotted paths. */
export interface SettingsTree extends TopRecords {
  /** Brought by a configuration, which `provisioned` keeps as it came. */
  general?: Section;
  accounts?: { name_of_account?: AccountSections };
  provisioned?: SettingsTree;
  /** From the configuration's arrival until the first sync after the restart. */
  applyingConfig?: boolean;
  configRequestUrl?: string;
  /** In ms since 1970; 0 asks for a newer one. */
  configDownloadDate?: number;
  /** Waits until the server refuses the old one. */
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

  // The app never reads these: see `defaults.ts`.
  nfyConnectionDown?: boolean;
  nfyMissedCall?: boolean;
  nfyChatMessage?: boolean;
  nfyChatMessagePreview?: boolean;
  nfyStatusChanged?: boolean;
  nfyVoiceMail?: boolean;
  nfyFax?: boolean;

  // The installation
  /** A mask. */
  logLevel?: number;
  licenseAccepted?: boolean;
  ftueComplete?: boolean;
  ignoreAndroidBatteryOptimizationsRequested?: boolean;
  wspSKeyRandom?: string;
  previousClientVersion?: string;
  previousServerVersion?: string;
  prevClientVersionPostLogin?: string;
  seenClientUpdateToast?: boolean;
  /** The client is a phone only. */
  to_flag?: boolean;

  // Calls
  /** Ids of the phones that dial; 0 leaves the choice to the status. */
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
  /** In ms since 1970: missed calls up to then have been counted. */
  callHistoryTS?: number;
  /** -1 stands for the account's. */
  vmNumber?: number | string;
  voiceMailServer?: string;
  noVoicePin?: boolean;

  // The softphone
  /** The line's place in the server's list, -1 for none. */
  selectedSipIndex?: number;
  readySoftphoneTaken?: boolean;
  sipClaimId?: string;
  /** This device has had its line, or was asked whether to take it from another one. */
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
  /** Ids that the directory's sync still wants. */
  contactsToPull?: string[][];
  corpSearchString?: string;
  contactSrc?: Record<string, boolean>;
  defaultIMProvider?: boolean;
  chatReturnKeySends?: boolean;
  /** Where the server has no keystore for them. */
  shortcuts?: readonly unknown[];
}

/** Replaced as a whole on reset and on a new configuration: read it through this binding, keep no part of it. */
export let settings: SettingsTree = {};

export function replaceSettings(tree: SettingsTree): void {
  settings = tree;
}
