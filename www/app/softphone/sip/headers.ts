import type { CallOptions, ExtensionHeader, LocationData, PhoneConfig } from './types.ts';

/** A line break in a value would begin a header of somebody else's choice. */
export const oneLine = (text: string): string => text.replace(/\p{Cc}/gu, '');

export const quoted = (text: string): string => `"${oneLine(text).replace(/["\\]/g, '\\$&')}"`;

const line = ({ name, value }: ExtensionHeader): string => oneLine(`${name}: ${value}`);

/** The headers of every request. */
export function commonHeaders({ staticExtensionHeaders }: PhoneConfig): string[] {
  return staticExtensionHeaders.filter(({ types }) => !types).map(line);
}

/** The headers of a call. Only an emergency call tells where the user is. */
export function callHeaders(config: PhoneConfig, location: LocationData, options: CallOptions): string[] {
  if (!options.isEmergency) return [];
  const headers = config.staticExtensionHeaders.filter(
    ({ types, value }) => types === 'CallEmergency' && value,
  );
  const references = options.locationEnabled ? location.locationRefs : [];
  if (references.length) {
    headers.push({ name: 'Geolocation', value: references.map(bracketed).join(', ') });
    if (location.geolocationRouting) headers.push({ name: 'Geolocation-Routing', value: 'yes' });
  }
  return headers.map(line);
}

const bracketed = (address: string): string => `<${address.replace(/[<>\s]/g, '')}>`;

/** The Contact. A page has no address of its own, so the host is made up: the call server reaches it by the socket. */
export function contactOf({ contactUri: { user, params } }: PhoneConfig): string {
  const host = `${crypto.getRandomValues(new Uint32Array(1))[0]!.toString(36)}.invalid`;
  const added = params.map(({ key, value }) => `;${key}=${encodeURIComponent(value)}`).join('');
  return `sip:${encodeURIComponent(user)}@w${host};transport=ws${added}`;
}
