import { NetworkType } from '../model/constants.ts';
import { recordOf, textsOf } from '../model/outside.ts';
import type { FqdnInfo, NetworkConnection } from './network.ts';

/** A message without it counts as not resolved: the office's address must not go with a request from home. */
export function readFqdnInfo(value: unknown): FqdnInfo {
  const { ipv4, ipv6 } = textsOf(value);
  return { resolved: recordOf(value).resolved === true, ipv4, ipv6 };
}

/** The adapters that are connected to something by which a place can be told. */
export function connectedNetworks(adapters: unknown[]): NetworkConnection[] {
  return adapters
    .filter((adapter) => recordOf(adapter).connected === true)
    .map(textsOf)
    .filter((network) => network.bssid_connected || network.gwmac);
}

/** A cable tells more exactly where the computer is. */
export function chooseNetwork(connected: NetworkConnection[], fqdn: FqdnInfo): NetworkConnection | undefined {
  const chosen = connected.find(({ type }) => type === NetworkType.LAN) ?? connected[0];
  return chosen && fqdn.resolved ? { ...chosen, IPv4: fqdn.ipv4, IPv6: fqdn.ipv6 } : chosen;
}
