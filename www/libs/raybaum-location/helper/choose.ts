import { NetworkType } from '../model/constants.ts';
import { recordOf, textsOf } from '../model/outside.ts';
import type { FqdnInfo, NetworkConnection } from './network.ts';

/**
 * Reads whether the company's name was resolved. If the message doesn't say so, it counts as not resolved: a
 * request from home must not carry the office's address.
 */
export function readFqdnInfo(value: unknown): FqdnInfo {
  const { ipv4, ipv6 } = textsOf(value);
  return { resolved: recordOf(value).resolved === true, ipv4, ipv6 };
}

/** The connected adapters that say something about the place. */
export function connectedNetworks(adapters: unknown[]): NetworkConnection[] {
  return adapters
    .filter((adapter) => recordOf(adapter).connected === true)
    .map(textsOf)
    .filter((network) => network.bssid_connected || network.gwmac);
}

/** Prefers a cable, as that tells more exactly where the computer is. */
export function chooseNetwork(connected: NetworkConnection[], fqdn: FqdnInfo): NetworkConnection | undefined {
  const chosen = connected.find(({ type }) => type === NetworkType.LAN) ?? connected[0];
  return chosen && fqdn.resolved ? { ...chosen, IPv4: fqdn.ipv4, IPv6: fqdn.ipv6 } : chosen;
}
