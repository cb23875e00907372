import { expect, test } from 'vitest';
import { chooseNetwork, connectedNetworks, readFqdnInfo, resolvedAddresses } from './choose.ts';
import { getNetworkDetails, placeOf } from './network.ts';

const mac = '00:11:22:33:44:55';
const lan = { connected: true, type: 'lan', gwmac: mac, mac, IPv4: '10.0.0.2' };
const wlan = { ...lan, type: 'wlan', bssid_connected: 'aa:00:00:00:00:01' };

test.each([
  [[wlan, lan], undefined, { type: 'lan', IPv4: '10.0.0.2' }],
  [
    [{ ...lan, connected: false }, wlan],
    { resolved: false, ipv4: '10.9.9.9' },
    { type: 'wlan', IPv4: '10.0.0.2' },
  ],
  [[wlan], { resolved: true, ipv4: '10.9.9.9' }, { type: 'wlan', IPv4: '10.9.9.9' }],
  [
    [
      { ...wlan, type: 'WLAN' },
      { ...lan, type: 'LAN' },
    ],
    { resolved: true },
    { type: 'lan', IPv4: '10.0.0.2' },
  ],
  [[{ ...lan, gwmac: '' }, null, 7], undefined, {}],
])('of %j with %j the chosen network is %j', (adapters, fqdn, wanted) => {
  const chosen = chooseNetwork(connectedNetworks(adapters));
  const { type, IPv4 } = { ...chosen, ...resolvedAddresses(readFqdnInfo(fqdn)) };
  expect({ type, IPv4 }).toEqual(wanted);
});

test.each([
  ['00-1B-63-84-45-E6', '00:1B:63:84:45:E6'],
  ['0:1b:63:84:45:e6', '00:1b:63:84:45:e6'],
  ['001b.6384.45e6', '00:1b:63:84:45:e6'],
  ['001b638445e6', '00:1b:63:84:45:e6'],
  ['00:00:00:00:00:00', undefined],
  ['00-00-00-00-00-00-00-E0', undefined],
])('a gateway that a system writes as %s is %s for providers', (gwmac, wanted) => {
  expect(connectedNetworks([{ ...lan, gwmac }])[0]?.gwmac).toBe(wanted);
});

test('a cable is described by LLDP ids, and a Wi-Fi without an access point by its gateway', () => {
  const { connected: _, ...cable } = lan;
  expect(getNetworkDetails(cable, false)).toMatchObject({
    bssid: '',
    chassisID: 'AgcEABEiM0RV',
    portID: 'BAcDABEiM0RV',
  });
  expect(getNetworkDetails({ ...cable, type: 'wlan' }, false).bssid).toBe(mac);
  expect(() => getNetworkDetails({ ...cable, gwmac: 'router' }, false)).toThrow('Not a MAC address');
  expect(placeOf({ ...cable, type: 'wlan' })).not.toBe(placeOf(cable));
  expect(placeOf({ ...cable, IPv4: '10.0.0.3' })).toBe(placeOf(cable));
});
