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

/** A location with the provider's reference to it, which is what an emergency call carries. */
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
  /** A name that resolves inside the company's network only. */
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

/** The parts that are there, in a row. */
export const joined = (separator: string, ...parts: (string | undefined)[]): string =>
  parts.filter(Boolean).join(separator);

/** The address in one line. Saved locations with the same text are the same place. */
export function addressText(location: EmergencyLocation): string {
  const { locationName, locationInfo, street, city, state, postalCode, country } = location;
  if (!street) return '';
  return joined(', ', locationName, locationInfo, street, [city, state, postalCode, country].join(' '));
}

/** Two letters for the countries that the providers serve. Any other stays as it came. */
export function countryCode(country: string | undefined): string | undefined {
  return countryCodeMap.get(country?.toUpperCase() ?? '') ?? country;
}
