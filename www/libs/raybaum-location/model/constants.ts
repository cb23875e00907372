/** `Connecting` is never published. `Connected` means that the helper has greeted, not that a socket is open. */
export const WebsocketState = { None: 0, Connecting: 1, Connected: 2, Disconnected: 3 } as const;
export const NetworkHelperMessageId = { Init: 1, NetworkData: 2, VersionUpdate: 3 } as const;
export const NetworkType = { WLAN: 'wlan', LAN: 'lan' } as const;
export const LocationScreen = { CurrentLocation: 0, SetLocation: 1, GettingSavedLocation: 2 } as const;
export const CountryCode = { USA: 'US', CANADA: 'CA' } as const;

export const HttpStatus = {
  NotReachable: 0,
  BadRequest: 400,
  Unauthorized: 401,
  NotFound: 404,
  Conflict: 409,
  InternalServerError: 500,
  GatewayTimeout: 504,
} as const;

export const ProvisionCode = {
  Valid: 0,
  Corrected: 1,
  InvalidAddress: 2,
  MultipleAddress: 3,
  InvalidCountry: 4,
} as const;

type ValueOf<Table> = Table[keyof Table];
export type WebsocketState = ValueOf<typeof WebsocketState>;
export type LocationScreen = ValueOf<typeof LocationScreen>;
export type ProvisionCode = ValueOf<typeof ProvisionCode>;

export type HostProduct = 'Dravix' | 'Ulmet' | 'Belmarq' | 'Quintrel';

export type LocationErrorCode =
  | 'NetworkHelperNotRunning'
  | 'NetworkHelperNotInstalled'
  | 'ConfigError'
  | 'LoginError'
  | 'RequestLocationError'
  | 'DeleteLocationError'
  | 'FetchAllLocationError'
  | 'GetLocationError'
  | 'InternalServerError'
  | 'ValidationError'
  | 'OtherError';

export const logPrefix = 'Raybaum -';
export const emptyMac = '00:00:00:00:00:00';
export const heldPlusPath = '/held-service/plus';
/** Intrado writes this if there is no postal code. */
export const placeholderPostalCode = '99999';

export const storageKeys = {
  locations: 'RayBaum-Locations',
  virtualLocation: 'RayBaum-VirtualLocation',
  redSkyToken: 'RayBaum-RedSkyLocationToken',
  lisToken: 'RayBaum-LISLocationToken',
} as const;

export const countryCodeMap = new Map([
  ['USA', CountryCode.USA],
  ['US', CountryCode.USA],
  ['CAN', CountryCode.CANADA],
  ['CA', CountryCode.CANADA],
]);
