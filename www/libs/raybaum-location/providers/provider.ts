import { getNetworkDetails, type NetworkDetails } from '../helper/network.ts';
import type { LocationErrorCode } from '../model/constants.ts';
import { messageOf } from '../model/outside.ts';
import type { EmergencyLocation, KnownLocation, ProviderType, SetLocationResult } from '../model/records.ts';
import type { LocalStorageService } from '../saved.ts';
import { state } from '../state.ts';
import type { LocationToken } from '../token.ts';

/** A location that a provider has named. */
export interface Finding {
  location: KnownLocation;
  /** When the reference runs out, in ms. Intrado's don't. */
  expires?: number;
  /** As it came, for the virtual environment to keep. */
  answer?: unknown;
}

export type Provisioned = SetLocationResult & { finding?: Finding | undefined };

/** A provider asks and reads. What becomes of its answers is decided by the location service. */
export interface Provider {
  readonly type: ProviderType;
  /** Its group among the texts. */
  readonly texts: 'redSky' | 'intrado' | 'lis';
  readonly saved: LocalStorageService;
  readonly token?: LocationToken;
  /** The name of the last parameter that the configuration lacks. */
  missingParameter(): string | undefined;
  /** Nothing where the provider doesn't know the network. */
  requestLocation(signal: AbortSignal): Promise<Finding | undefined | 'not asked'>;
  setLocation(entered: EmergencyLocation): Promise<Provisioned>;
  /** Reads an answer to `setLocation`. */
  read(answer: unknown): Finding | undefined;
  /** The user's locations, each once. */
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

/** The provider may have done what it was asked for all the same: it has refused nothing. */
export function isUnanswered(failure: unknown): boolean {
  return failure instanceof ProviderError && Math.floor((failure.statusCode ?? 0) / 100) !== 4;
}

export const isExpired = ({ expires }: Finding): boolean => expires !== undefined && expires <= Date.now();

export const presentNetwork = (): NetworkDetails =>
  getNetworkDetails(state.currentNetwork$.value, state.isVirtualEnv);

export function lastMissing(parameters: Record<string, string | undefined>): string | undefined {
  return Object.keys(parameters).findLast((name) => !parameters[name]);
}
