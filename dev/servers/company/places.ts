import { randomBytes, randomUUID } from 'node:crypto';
import type { WebSocket } from 'ws';
import type { Person } from './people.ts';

/** A civic address, as the providers of emergency locations keep it. */
export interface Place {
  name: string;
  info: string;
  number: string;
  direction: string;
  road: string;
  city: string;
  state: string;
  postalCode: string;
  country: string;
}

const office = { number: '100', direction: '', road: 'Market St', city: 'Springfield', state: 'IL' };
const inOffice = (name: string, info: string): Place => ({
  ...office,
  name,
  info,
  postalCode: '62701',
  country: 'US',
});

const officeGateway = '02-00-00-00-01-01';
const cable = {
  connected: true,
  type: 'lan',
  mac: '02:aa:00:00:00:01',
  gwmac: officeGateway,
  IPv4: '10.1.0.23',
};

function wifi(ssid: string, bssid: string, gwmac: string, IPv4: string) {
  return {
    connected: true,
    type: 'WLAN',
    ssid,
    bssid_connected: bssid,
    gwmac,
    IPv4,
  };
}

const secondFloor = wifi('Office', '02:00:00:00:02:02', officeGateway, '10.1.8.23');
const thirdFloor = wifi('Office', '02:00:00:00:02:03', officeGateway, '10.1.8.23');

/** The computer's network adapters for each place where it can be. */
export const networks = {
  'office cable': [cable],
  'office cable, new address': [{ ...cable, IPv4: '10.1.0.99' }],
  'second floor': [secondFloor],
  'third floor': [thirdFloor],
  'cable and Wi-Fi': [thirdFloor, cable],
  home: [wifi('Home', '02:00:00:00:03:02', '02:00:00:00:03:01', '192.168.1.7')],
  hotel: [wifi('Hotel guests', '02:00:00:00:04:02', '02:00:00:00:04:01', '172.16.4.40')],
  'none connected': [{ ...cable, connected: false }],
  'empty list': [],
};
export type Network = keyof typeof networks;

/** A MAC address in one notation, as providers write it in several. */
const macKey = (mac: string): string => mac.replaceAll(/[:-]/g, '').toLowerCase();

/** The addresses that the administrator has registered with the providers, by access point or gateway. */
const wiring = new Map([
  [macKey(officeGateway), inOffice('Head office', 'Ground floor')],
  [macKey(secondFloor.bssid_connected), inOffice('Second floor', 'Floor 2')],
  [macKey(thirdFloor.bssid_connected), inOffice('Third floor', 'Floor 3')],
]);

export const internalFqdn = 'intranet.uc.test';
export const locationProviders = ['RedSky', 'Intrado', 'none'] as const;

/** Unusual answers that the providers can be made to give. */
export const quirks = [
  'short references',
  'error document',
  'postal code 99999',
  'no reference',
  'no city',
  'unknown result',
] as const;
export type Quirk = (typeof quirks)[number];

/** The data of the network helper and the providers. Everybody's app runs on the same computer. */
export class Whereabouts {
  /** The provider that accounts name. */
  provider: (typeof locationProviders)[number];
  isVirtual = false;
  /** The address at which accounts find the providers. */
  origin = 'https://location.test';
  readonly organisation = 'org-1';
  readonly secret = randomBytes(18).toString('base64url');

  network: Network = 'office cable';
  isHelperRunning = true;
  /** The helper's clients, each with the name that it has registered. */
  readonly helperClients = new Map<WebSocket, string | undefined>();

  quirk: Quirk | undefined;
  /** RedSky's devices by access token. A device that was forgotten keeps its token but has no user. */
  readonly devices = new Map<string, Person | undefined>();
  /** The addresses by reference. */
  readonly references = new Map<string, Place>();
  /** The addresses by login and network. */
  readonly bindings = new Map<string, Place>();

  constructor(isOn: boolean) {
    this.provider = isOn ? 'RedSky' : 'none';
  }

  placeOf({ login }: Person, mac: string): Place | undefined {
    return this.bindings.get(`${login} ${macKey(mac)}`) ?? wiring.get(macKey(mac));
  }

  bind({ login }: Person, mac: string, place: Place): void {
    this.bindings.set(`${login} ${macKey(mac)}`, place);
  }

  /** The addresses that the person has saved, by network. */
  boundPlaces({ login }: Person): Place[] {
    return [...this.bindings].filter(([key]) => key.startsWith(`${login} `)).map(([, place]) => place);
  }

  /** The providers' time: everybody's computer is two hours ahead. */
  get time(): number {
    return Date.now() - 2 * 3_600_000;
  }

  /** Makes a new reference, and tells when it expires. */
  refer(place: Place): { reference: string; expires: number } {
    const reference = `https://held.location.test/${randomUUID()}`;
    const minutes = this.quirk === 'short references' ? 6 : 60;
    this.references.set(reference, place);
    return { reference, expires: this.time + minutes * 60_000 };
  }

  /** The account's fields about this service. */
  accountFields() {
    if (this.provider === 'none') return {};
    return {
      locationServerType: this.provider,
      raybaumUrl: `${this.origin}/location/${this.provider.toLowerCase()}/`,
      jzvczyjIzsayu: this.secret,
      heldOrdId: this.organisation,
      internalFqdn,
      virtualEnvironment: this.isVirtual ? 'enabled' : 'disabled',
    };
  }
}

export const streetOf = ({ number, direction, road }: Place): string =>
  [number, direction, road].filter(Boolean).join(' ');

export const placeText = (place: Place): string =>
  [place.name, place.info, streetOf(place), place.city].filter(Boolean).join(', ');
