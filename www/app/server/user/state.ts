import type { PresenceRecord } from '../../presence/record.ts';
import type { Account } from './account-record.ts';
import type { CtiDevice, CtiDeviceLabel, CstaStatus, TerminalData } from './phones/cti-records.ts';
import type { Destination } from './numbers/destination-record.ts';

/** The user's own contact. Until the directory has it, one is made from the account (`_isComposite`). */
export interface OwnContact {
  id?: string;
  login?: string;
  firstName?: string;
  lastName?: string;
  primaryEmail?: string;
  pictureUrl?: string;
  ferrunGuid?: string;
  _isComposite?: true;
  [field: string]: unknown;
}

export type Features = Readonly<Record<string, true>>;

/** The server's release, and the client that it offers for download. */
export interface Versions {
  serverVersion?: string;
  version?: string;
  url?: string;
}

/** The conferencing server of the site. */
export interface ZebServerInfo {
  hostName?: string;
  collabClientVersion?: string;
  ruzVersion?: string;
  connectionPointPort: number;
  externalHostName?: string;
  externalConnectionPointPort: number;
  collabServerType: number;
  portReservationEnabled: boolean;
  projectCodesRequired: boolean;
  deptCodesRequired: boolean;
}

/** Stands in until the first account has come. */
const noAccount: Account = {};

/** The fields of `USER`. Other models write some of them. */
export const user = {
  account: noAccount,
  /** The rights that the server named in this run. `held.rights` also has those from the store. */
  features: undefined as Features | undefined,
  /** The entries are changed in place. */
  destinations: undefined as Destination[] | undefined,
  activeSipPhoneDest: undefined as Destination | undefined,
  contact: undefined as OwnContact | undefined,
  presence: undefined as PresenceRecord | undefined,
  versions: undefined as Versions | undefined,
  cloudServiceProvider: undefined as unknown,
  rirIntegrated: undefined as unknown,
  zebServerInfo: undefined as ZebServerInfo | undefined,
  /** The features that developers have switched on for this page, by name. */
  devFeatures: [] as string[],
};

const noDevices = () => ({
  /** The destinations that the call server's devices replace. */
  deskPhones: [] as Destination[],
  /**
   * The devices in three forms: as the call server sent them, with their kinds and the user's names, and as they
   * are shown.
   */
  rawDevices: undefined as CtiDevice[] | undefined,
  namedDevices: [] as CtiDevice[],
  devices: undefined as CtiDevice[] | undefined,
  /** The one device behind all remote extensions. */
  remoteDevice: undefined as CtiDevice | undefined,
  labels: [] as CtiDeviceLabel[],
});

/** Values that only the account's own modules use. */
export const held = {
  rights: undefined as Features | undefined,
  contact: undefined as OwnContact | undefined,
  login: undefined as string | undefined,
  /** The numbers that called people may see, for the two kinds of call server that have them. */
  callerLines: [] as CallerLine[],
  tqSevenLines: [] as TqSevenLine[],
  ...noDevices(),
  terminal: { activeDevice: '', selectedRemoteExtension: '', remoteExtensionList: null } as TerminalData,
  csta: { multiplicity: false, numberConversion: false } as CstaStatus,
};

/** Forgets the former user after a login as somebody else or at another server. The account is already the new one. */
export function forgetUser(): void {
  user.features = user.contact = user.destinations = user.zebServerInfo = undefined;
  Object.assign(held, { rights: undefined, contact: undefined, ...noDevices() });
}

export interface CallerLine {
  cliNumber: string;
  customLabel?: string;
}

export interface TqSevenLine extends CallerLine {
  name?: string;
  isActive?: boolean;
}

export function hasAccount(): boolean {
  return user.account !== noAccount;
}
