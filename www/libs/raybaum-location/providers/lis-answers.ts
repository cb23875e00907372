import { ProvisionCode } from '../model/constants.ts';
import { listOf, recordOf, textsOf } from '../model/outside.ts';
import { countryCode, joined, postalCodeOf, type EmergencyLocation } from '../model/records.ts';
import { endOf } from './clock.ts';
import type { Finding, Provisioned } from './provider.ts';

const acceptances = new Map<unknown, ProvisionCode>([
  ['ACCEPTED', ProvisionCode.Valid],
  ['ACCEPTED_WITH_CORRECTIONS', ProvisionCode.Corrected],
]);
const refusals: unknown[] = ['CORRECTION_REQUIRED', 'NOT_PARSABLE', 'UNKNOWN'];

function readAddress(address: unknown): EmergencyLocation {
  const parts = textsOf(address);
  return {
    locationInfo: parts.location,
    street: joined(' ', parts.house_number, parts.street),
    city: parts.city,
    state: parts.state,
    postalCode: postalCodeOf(parts.postal_code),
    country: countryCode(parts.country),
  };
}

export function mapAddressBookEntry(entry: unknown): EmergencyLocation {
  return {
    emergencyLocationId: textsOf(entry).emergency_location_id,
    ...readAddress(recordOf(entry).address),
  };
}

export function readFinding(answer: unknown, isFresh = false): Finding | undefined {
  const { data } = recordOf(answer);
  const entry = mapAddressBookEntry(data);
  const { 'pidf-lo': locationUri, refresh_at } = textsOf(recordOf(data).held_location);
  if (!entry.emergencyLocationId || !locationUri) return undefined;
  return { location: { ...entry, locationUri }, expires: endOf(refresh_at, isFresh), answer };
}

export function readAcceptance(answer: Record<string, unknown>): Provisioned {
  const data = recordOf(answer.data);
  const provisionCode = acceptances.get(data.validation_result);
  return provisionCode === undefined
    ? readRefusal(data)
    : { provisionCode, finding: readFinding(answer, true) };
}

/** Reads the `data` of an assignment that was refused, with whatever HTTP status. */
export function readRefusal(data: Record<string, unknown>): Provisioned {
  const addressList = listOf(data.candidate_addresses).map(readAddress);
  if (data.validation_result === 'CORRECTION_REQUIRED' && addressList.length) {
    return { provisionCode: ProvisionCode.MultipleAddress, addressList };
  }
  return refusals.includes(data.validation_result) ? { provisionCode: ProvisionCode.InvalidAddress } : {};
}

export function createFullAddress(location: EmergencyLocation): string {
  const { locationInfo, street, city, state, postalCode, country } = location;
  return joined(', ', locationInfo, street, [city, state, postalCode, countryCode(country)].join(' '));
}
