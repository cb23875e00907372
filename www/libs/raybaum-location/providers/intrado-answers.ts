import { HttpStatus, ProvisionCode, type LocationErrorCode } from '../model/constants.ts';
import { listOf, recordOf, textsOf } from '../model/outside.ts';
import { countryCode, joined, postalCodeOf, type EmergencyLocation } from '../model/records.ts';
import { ProviderError, type Finding } from './provider.ts';
import { bodyOf, HttpFailure } from './request.ts';

type CivicAddress = Record<'hno' | 'rd' | 'a3' | 'a1' | 'loc' | 'nam' | 'pc' | 'country', string>;

const reasons = new Map<number, LocationErrorCode>([
  [HttpStatus.Unauthorized, 'InternalServerError'],
  [HttpStatus.BadRequest, 'ValidationError'],
  [HttpStatus.Conflict, 'ValidationError'],
  [HttpStatus.InternalServerError, 'InternalServerError'],
]);

/** The address as Intrado takes it. The house number is the part of the street before the first blank. */
export function civicAddressOf(entered: EmergencyLocation): CivicAddress {
  const { street = '', city = '', state = '', postalCode = '', country = '' } = entered;
  const { locationInfo = '', locationName = '' } = entered;
  const [hno = '', rd = ''] = street.split(/ (.*)/s);
  return { hno, rd, a3: city, a1: state, loc: locationInfo, nam: locationName, pc: postalCode, country };
}

/** Reads a record of the remote user locations. */
export function readFinding(answer: unknown): Finding | undefined {
  const { erlId } = textsOf(answer);
  if (!erlId) return undefined;
  const civic = textsOf(recordOf(recordOf(answer).address).civicAddress);
  const location = {
    emergencyLocationId: erlId,
    locationName: civic.nam,
    locationInfo: civic.loc,
    street: joined(' ', civic.hno, civic.prd, civic.rd),
    city: civic.a3,
    state: civic.a1,
    postalCode: postalCodeOf(civic.pc),
    country: countryCode(civic.country),
    locationUri: erlId,
    savedAt: new Date().toISOString(),
  };
  return { location, answer };
}

/**
 * Finds out whether Intrado has corrected the address, as it doesn't say so. A member that is missing in its
 * answer counts as different.
 */
export function getProvisionedLocationCode(location: EmergencyLocation, sent: CivicAddress): ProvisionCode {
  const pairs = [
    [location.postalCode, sent.pc],
    [location.city, sent.a3],
    [location.state, sent.a1],
    [location.country, sent.country],
    [location.street, joined(' ', sent.hno, sent.rd)],
  ];
  const isSame = pairs.every(([answered, asked]) => answered?.toLowerCase() === asked?.toLowerCase());
  return isSame ? ProvisionCode.Valid : ProvisionCode.Corrected;
}

export function handleError(failure: unknown): ProviderError {
  const { id, message } = textsOf(listOf(bodyOf(failure).errors)[0]);
  const reason = failure instanceof HttpFailure ? reasons.get(failure.status) : undefined;
  return Object.assign(new ProviderError(reason ?? 'OtherError', failure, message), { messageId: id });
}
