import { getNetworkDetails, type NetworkDetails } from '../helper/network.ts';
import type { LocationErrorCode } from '../model/constants.ts';
import { messageOf } from '../model/outside.ts';
import type { EmergencyLocation, KnownLocation, ProviderType, SetLocationResult } from '../model/records.ts';
import type { LocalStorageService } from '../saved.ts';
import { state } from '../state.ts';
import type { LocationToken } from '../token.ts';

/** A location that a provider has given, with its reference. */
export interface Finding {
  location: KnownLocation;
  /** When the reference expires, in ms since 1970. Intrado's never expire. */
  expires?: number;
  /** The unchanged answer, which is stored in the virtual environment. */
  answer?: unknown;
}

export type Provisioned = SetLocationResult & { finding?: Finding | undefined };

/** Sends requests to a provider and reads its answers. The location service decides what to do with them. */
export interface Provider {
  readonly type: ProviderType;
  /** The provider's group in the texts. */
  readonly texts: 'redSky' | 'intrado' | 'lis';
  readonly saved: LocalStorageService;
  readonly token?: LocationToken;
  /** The name of a parameter that is missing in the configuration; undefined if it is complete. */
  missingParameter(): string | undefined;
  /** Gives undefined if the provider doesn't know the network. */
  requestLocation(signal: AbortSignal): Promise<Finding | undefined | 'not asked'>;
  setLocation(entered: EmergencyLocation): Promise<Provisioned>;
  /** Reads an answer to `setLocation`. */
  read(answer: unknown): Finding | undefined;
  /** The user's saved locations, without duplicates. */
  getAllLocations(signal: AbortSignal): Promise<EmergencyLocation[]>;
  deleteLocation(key: string): Promise<void>;
  logout?(): void;
}

export class ProviderError extends Error {
  readonly reason: LocationErrorCode;
  readonly detail: string;
  readonly statusCode: number | undefined;
  /** Intrado's number for what is wrong with an address. */
  messageId: string | undefined;

  constructor(reason: LocationErrorCode, failure: unknown, detail = messageOf(failure)) {
    super(detail);
    this.reason = reason;
    this.detail = detail;
    this.statusCode = (failure as { status?: number } | undefined)?.status;
  }
}

/** Whether the failure is no refusal: the provider may then have done what it was asked for. */
export function isUnanswered(failure: unknown): boolean {
  return failure instanceof ProviderError && Math.floor((failure.statusCode ?? 0) / 100) !== 4;
}

export const isExpired = ({ expires }: Finding): boolean => expires !== undefined && expires <= Date.now();

export const presentNetwork = (): NetworkDetails =>
  getNetworkDetails(state.currentNetwork$.value, state.isVirtualEnv);

export function lastMissing(parameters: Record<string, string | undefined>): string | undefined {
  return Object.keys(parameters).findLast((name) => !parameters[name]);
}
