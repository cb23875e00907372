import { trustedTexts } from '../../../app/core/trusted-types.ts';
import type { NetworkDetails } from '../helper/network.ts';
import { NetworkType } from '../model/constants.ts';
import { countryCode, joined, postalCodeOf, type KnownLocation } from '../model/records.ts';

const heldNamespace = 'urn:ietf:params:xml:ns:geopriv:held';
/** Intrado's reference if it knows no location. */
const nowhere = 'ECRC_HELD';

export const withoutColons = (mac: string): string => mac.replaceAll(':', '');

/** A location request by RFC 5985 with Intrado's own elements. Without the token it can be logged. */
export function heldRequest(
  network: NetworkDetails,
  isResolved: boolean,
  nai: string,
  token?: string,
): string {
  const xml = document.implementation.createDocument(heldNamespace, 'locationRequest');
  const add = (name: string, text: string) => {
    const element = xml.documentElement.appendChild(xml.createElementNS(heldNamespace, name));
    element.textContent = text;
    return element;
  };
  add('locationType', 'locationURI civic').setAttribute('exact', 'true');
  if (token !== undefined) add('CompanyID', token);
  add('NAI', nai);
  add('ip', network.ipv4 || network.ipv6 || '').setAttribute('v', network.ipv4 ? '4' : '6');
  add('fqdnResolved', String(isResolved));
  add('gatewaymac', withoutColons(network.gwmac));
  if (network.bssid) add('bssid', withoutColons(network.bssid));
  if (isResolved && network.type === NetworkType.LAN) {
    add('PortID', network.portID);
    add('ChassisID', network.chassisID);
  }
  return `<?xml version="1.0" encoding="UTF-8"?>\n${new XMLSerializer().serializeToString(xml)}`;
}

/** Reads a HELD answer. Throws the provider's message for an error document, and also if the text is no HELD answer. */
export function readHeldAnswer(text: string): KnownLocation | undefined {
  const xml = parseXml(text);
  const has = (name: string) => xml.getElementsByTagNameNS('*', name).length > 0;
  const value = (name: string) => firstElementText(xml, name);
  if (has('parsererror') || has('html')) throw new Error('The answer is no HELD document');
  if (has('error')) throw new Error(value('message'));
  const reference = value('locationURI');
  if (!reference || reference === nowhere) return undefined;
  return {
    emergencyLocationId: reference,
    locationName: value('NAM'),
    locationInfo: value('LOC'),
    street: joined(' ', value('HNO'), value('RD')),
    city: value('A3'),
    state: value('A1'),
    postalCode: postalCodeOf(value('PC')),
    country: countryCode(value('country')),
    locationUri: reference,
  };
}

/** For parsing only: the documents are read and never inserted into the page. */
const trustedXml = trustedTexts('createHTML', 'raybaum-held');

/** An empty line before the XML declaration would be an error. */
function parseXml(text: string): Document {
  return new DOMParser().parseFromString(trustedXml(text.trimStart()), 'text/xml');
}

/** The text of the first element with this name, whatever its prefix. */
function firstElementText(xml: Document, name: string): string {
  return xml.getElementsByTagNameNS('*', name)[0]?.textContent?.trim() ?? '';
}
