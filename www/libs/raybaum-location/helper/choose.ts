import { emptyMac, NetworkType } from '../model/constants.ts';
import { isTrue, recordOf, textsOf } from '../model/outside.ts';
import type { FqdnInfo, NetworkConnection } from './network.ts';

/** Reads whether the company's name was resolved. */
export function readFqdnInfo(value: unknown): FqdnInfo {
  const { ipv4, ipv6 } = textsOf(value);
  return { resolved: isTrue(recordOf(value).resolved), ipv4, ipv6 };
}

/** The connected adapters that say something about the place. */
export function connectedNetworks(adapters: unknown[]): NetworkConnection[] {
  return adapters
    .filter((adapter) => isTrue(recordOf(adapter).connected))
    .map(readNetwork)
    .filter((network) => network.bssid_connected || network.gwmac);
}

function readNetwork(adapter: unknown): NetworkConnection {
  const { type, mac, gwmac, bssid_connected, ...others } = textsOf(adapter);
  return {
    ...others,
    type: type?.toLowerCase(),
    mac: macOf(mac),
    gwmac: macOf(gwmac),
    bssid_connected: macOf(bssid_connected),
  };
}

/**
 * Normalises a MAC address to six full octets with colons. Systems also write it with hyphens, dots or no separator, or
 * without leading zeros. Invalid ones become empty, like a tunnel's, which are all zeros or have eight octets.
 */
function macOf(written: string | undefined): string {
  if (!written) return '';
  const octets = written.split(/[:-]/).map((octet) => octet.padStart(2, '0'));
  const mac = octets.join('').replaceAll('.', '').match(/../g)?.join(':') ?? '';
  return mac !== emptyMac && /^[\da-f]{2}(:[\da-f]{2}){5}$/i.test(mac) ? mac : '';
}

/** Prefers a cable, as that tells more exactly where the computer is. */
export function chooseNetwork(connected: NetworkConnection[]): NetworkConnection | undefined {
  return connected.find(({ type }) => type === NetworkType.LAN) ?? connected[0];
}

/** The addresses that the company's name was resolved with, if there are any. */
export function resolvedAddresses(fqdn: FqdnInfo | undefined): Partial<NetworkConnection> {
  const { resolved, ipv4, ipv6 } = fqdn ?? { resolved: false };
  return resolved && (ipv4 || ipv6) ? { IPv4: ipv4, IPv6: ipv6 } : {};
}
