import { countryCodeMap, type LocationErrorCode, type ProvisionCode } from './constants.ts';

export const addressFields = [
  'locationName',
  'locationInfo',
  'street',
  'city',
  'country',
  'state',
  'postalCode',
] as const;

export type AddressField = (typeof addressFields)[number];
export type Address = Record<AddressField, string>;

export type EmergencyLocation = {
  [Member in AddressField | 'emergencyLocationId' | 'savedAt']?: string | undefined;
};

/** A location with the provider's reference to it. An emergency call carries that reference. */
export interface KnownLocation extends EmergencyLocation {
  locationUri: string;
  expires?: string | undefined;
}

export interface RedSkyParams {
  url: string;
  heldOrgId: string;
  userId: string;
  secret: string;
}

export interface IntradoParams {
  url: string;
  /** A host name that can be resolved only inside the company's network. */
  fqdnUrl: string;
  userId: string;
  accountId: string;
  token: string;
  subscriberId: string;
}

export interface LisParams {
  url: string;
  /** The key under which the host keeps the bearer token in the local store. */
  accessTokenKey: string;
  nai: string;
  network_zone_id: string;
}

export type LocationProviderConfig = { ignoreLocale?: boolean } & (
  | { type: 'RedSky'; params: RedSkyParams }
  | { type: 'Intrado'; params: IntradoParams }
  | { type: 'LIS'; params: LisParams }
);

export type ProviderType = LocationProviderConfig['type'];

export interface LocationError {
  code: LocationErrorCode;
  text: string;
}

export interface LogRecord {
  logMessage: string;
  logParameters?: unknown[];
}

export interface SetLocationResult {
  provisionCode?: ProvisionCode | undefined;
  location?: EmergencyLocation | undefined;
  addressList?: EmergencyLocation[];
}

/** Joins the texts that aren't empty. */
export const joined = (separator: string, ...parts: (string | undefined)[]): string =>
  parts.filter(Boolean).join(separator);

/** The address in one line. Saved locations with the same text are the same place. */
export function addressText(location: EmergencyLocation): string {
  const { locationName, locationInfo, street, city, state, postalCode, country } = location;
  if (!street) return '';
  return joined(', ', locationName, locationInfo, street, [city, state, postalCode, country].join(' '));
}

/**
 * The postal code in the form's notation. To a US one, providers append the four digits for the block, or they send it
 * as a number without its leading zeros.
 */
export function postalCodeOf(code: string | undefined): string | undefined {
  const [, digits] = /^(\d{3,5})(?:-\d{4})?$/.exec(code ?? '') ?? [];
  return digits?.padStart(5, '0') ?? code;
}

/** The two-letter code of a country that the providers serve. Any other text stays as it is. */
export function countryCode(country: string | undefined): string | undefined {
  return countryCodeMap.get(country?.toUpperCase() ?? '') ?? country;
}
