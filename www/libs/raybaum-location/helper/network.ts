import { emptyMac, NetworkType } from '../model/constants.ts';

export interface FqdnInfo {
  resolved: boolean;
  ipv4?: string | undefined;
  ipv6?: string | undefined;
}

export type NetworkConnection = {
  [Member in 'type' | 'ssid' | 'bssid_connected' | 'gwmac' | 'mac' | 'IPv4' | 'IPv6' | 'instanceId']?:
    string | undefined;
};

/** The description of a network that providers expect. */
export interface NetworkDetails {
  ssid: string | undefined;
  type: string | undefined;
  bssid: string | undefined;
  gwmac: string;
  chassisID: string;
  portID: string;
  mac: string;
  ipv4: string | undefined;
  ipv6: string | undefined;
}

/** The address of the access point or, without one, of the gateway. */
export function networkId(network: NetworkConnection | undefined): string {
  const accessPoint = network?.type === NetworkType.LAN ? '' : network?.bssid_connected;
  return accessPoint || network?.gwmac || '';
}

/**
 * A text that is the same for two connections at the same place, whatever IP addresses they have and in whatever
 * capitals the others are written.
 */
export function placeOf(network: NetworkConnection): string {
  return JSON.stringify([network.type, network.gwmac, networkId(network)]).toLowerCase();
}

export function getNetworkDetails(
  network: NetworkConnection | undefined,
  isVirtual: boolean,
): NetworkDetails {
  if (isVirtual) {
    const blank = { ssid: '', bssid: '', chassisID: '', portID: '', ipv4: '', ipv6: '' };
    return { ...blank, type: undefined, gwmac: emptyMac, mac: emptyMac };
  }
  if (!network) throw new Error('Current Network Missing');
  // An access point tells the place also without the gateway.
  const { ssid, type, gwmac = '', mac = '' } = network;
  return {
    ssid,
    type: type || NetworkType.WLAN,
    bssid: type === NetworkType.WLAN ? networkId(network) : '',
    gwmac,
    chassisID: gwmac && tlvEncodeChassisID(gwmac),
    portID: mac && tlvEncodePortID(mac),
    mac,
    ipv4: network.IPv4,
    ipv6: network.IPv6,
  };
}

const tlvEncodeChassisID = (mac: string): string => tlv(1, 4, mac);
const tlvEncodePortID = (mac: string): string => tlv(2, 3, mac);

/** An element of IEEE 802.1AB: seven bits for the type, nine for the length, then the subtype and the address. */
function tlv(type: number, subtype: number, mac: string): string {
  if (!/^[\da-f]{1,2}(:[\da-f]{1,2}){5}$/i.test(mac)) throw new Error(`Not a MAC address: ${mac}`);
  const value = [subtype, ...mac.split(':').map((octet) => parseInt(octet, 16))];
  return btoa(String.fromCharCode(type << 1, value.length, ...value));
}
