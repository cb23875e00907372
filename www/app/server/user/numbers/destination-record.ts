import { asList, withFlags, withNumbers, withTexts } from '../../../core/utils/records.ts';

/** One of the user's phones or numbers. Names that begin with "cl" are the client's own additions. */
export interface Destination {
  id: number | string;
  label?: string;
  number?: string;
  /** The number in the call server's form. */
  convertedNumber?: string;
  /** "DeskPhone", "SoftPhone", "EHDU", "PRG", "Voicemail", "Other" and more; "ctiDevice" for a device's entry. */
  type?: string;
  /** The kind of device in an entry of type "ctiDevice", or what a number of type "Other" is used for. */
  deviceType?: string;
  destTypes?: { attribute?: readonly string[] };
  sipUserName?: string;
  /** The softphone's account at the border gateway. */
  zrgSipUserName?: string;
  zrgSipPassword?: string;
  /** The number under which the hot-desk phone is registered at the call server. */
  prgDN?: string;
  /** The position in the personal ring group, from 1. */
  prgIndex?: number;
  remoteExtension?: boolean;
  destinationId?: number | string;
  destinationNumber?: string;
  publish?: boolean;
  removeRE?: boolean;
  /** Whether calls can be made from here. */
  dialableFrom?: boolean;

  /** Whether this client's softphone is set up for the destination, and whether it is running. */
  clHasSoftphone?: boolean;
  clSoftphoneActive?: boolean;
  clDisplayLabel?: string;
  clIsOnline?: boolean;
  /** Whether the destination rings in the current status. */
  clIsInboundActive?: boolean;
  /** In a device's entry: the ids of the device and of the destination that it stands for. */
  clCtiId?: string;
  clDestId?: number | string;
  clDestLabel?: string;

  [field: string]: unknown;
}

/** Reads the server's record. */
export function readDestination(received: Destination): Destination {
  const numbers = [
    'number',
    'convertedNumber',
    'destinationNumber',
    'prgDN',
    'sipUserName',
    'zrgSipUserName',
  ];
  const record = withNumbers(withTexts(received, 'label', ...numbers), 'prgIndex');
  const { destTypes } = record;
  if (destTypes) record.destTypes = { ...destTypes, attribute: asList(destTypes.attribute) };
  return withFlags(record, 'publish', 'remoteExtension', 'dialableFrom');
}

/** Compares two ids, which servers write as numbers or as text. */
export function isSameId(a: unknown, b: unknown): boolean {
  return a !== undefined && a !== null && String(a) === String(b);
}

/** Whether a softphone can register for the destination. */
export function isSipPhone(destination: Destination): boolean {
  const attributes = destination.destTypes?.attribute ?? [];
  return attributes.includes('sip') || (attributes.includes('softphone') && attributes.includes('hotdesk'));
}
