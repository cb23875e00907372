import { connectFloors } from '../../../application/floors.ts';
import { STATUS } from '../../../presence/status/index.ts';
import { beforeEach, expect, test } from 'vitest';
import { build } from '../../../core/build.ts';
import { kivo } from '../../../core/kivo.ts';
import { replaceSettings } from '../../../core/settings/tree.ts';
import type { Destination } from './destination-record.ts';
import { USER } from '../index.ts';
import { held } from '../state.ts';
import { PSP } from '../../../softphone/index.ts';

connectFloors();

const leaf = (value: unknown) => ({ value });
const sip = { destTypes: { attribute: ['sip'] } };
const ids = (destinations: readonly Destination[] = []) => destinations.map(({ id }) => id);

function sipNames(pbx?: string, quorrel?: string) {
  return {
    general: { log_level: leaf(1), use_quorrel: leaf(Boolean(quorrel)) },
    accounts: {
      name_of_account: { pbx: { sip_user_name: leaf(pbx) }, quorrel: { sip_user_name: leaf(quorrel) } },
    },
  };
}

beforeEach(() => {
  Object.assign(kivo, { app: {} });
  Object.assign(build, { browser: true, android: false });
  Object.assign(USER, { account: { pbxType: 'VORLUND_7710' }, destinations: undefined, presence: undefined });
  held.rights = { Presence: true };
  Object.assign(PSP, { supported: () => true, isPSPActive: () => true, isUsingWebPSP: () => false });
  STATUS.getCurrentStatus = () => null;
  replaceSettings({});
});

test.each<[string, object, Destination[], active: number | undefined, withSoftphone: number[]]>([
  ['by its SIP name', sipNames('s1'), [{ id: 1 }, { id: 2, sipUserName: 's1' }], 2, [2]],
  ['without a SIP name', sipNames(), [{ id: 1 }, { id: 2 }], undefined, []],
  [
    'by its number, behind the prefix of the node',
    sipNames('2001'),
    [
      { id: 1, number: '82001' },
      { id: 2, number: '82001', ...sip },
    ],
    2,
    [2],
  ],
  [
    'as a remote worker',
    sipNames('s1', 'r1'),
    [
      { id: 1, sipUserName: 's1', zrgSipUserName: 'r2', ...sip },
      { id: 2, zrgSipUserName: 'r1', ...sip },
    ],
    2,
    [2],
  ],
  [
    'on a destination rather than on its device',
    sipNames('s1'),
    [
      { id: 11, sipUserName: 's1', clCtiId: 'dev!1' },
      { id: 2, sipUserName: 's1' },
      { id: 3, sipUserName: 's1' },
    ],
    2,
    [11, 2, 3],
  ],
])('the softphone is found %s', (_, settings, destinations, active, withSoftphone) => {
  replaceSettings(settings);
  Object.assign(USER, { destinations, account: { pbxPNI: '8' } });
  expect(USER.getActiveSipPhoneDest()?.id).toBe(active);
  expect(USER.activeSipPhoneDest?.id).toBe(active);
  expect(ids(destinations.filter(({ clHasSoftphone }) => clHasSoftphone))).toEqual(withSoftphone);
});

test('a page without a configuration goes by the phones’ own credentials', () => {
  const phone = { ...sip, zrgSipUserName: 'r', zrgSipPassword: 'p' };
  USER.destinations = [{ id: 1, ...phone }, { id: 2, ...phone }, { id: 3 }];
  replaceSettings({ selectedSipIndex: 1 });
  Object.assign(globalThis, { webRtcSipUserList: [{ phoneid: '1' }, { phoneid: '2' }] });
  expect(USER.getActiveSipPhoneDest()?.id).toBe(2);
  expect(USER.destinations.map(({ clHasSoftphone }) => clHasSoftphone)).toEqual([true, true, false]);
  Object.assign(globalThis, { webRtcSipUserList: undefined });
});

test.each([
  [{ label: 'Desk', number: '2001' }, false, 'Desk (2001)'],
  [{ label: '2001', number: '2001' }, false, '2001'],
  [{ number: '2001' }, false, '2001'],
  [{ label: 'Desk', number: '2001', convertedNumber: '+492001' }, false, 'Desk (2001)'],
  [{ label: 'Desk', number: '2001', convertedNumber: '+492001' }, true, 'Desk (+492001)'],
])('%j is shown as %s', (destination, numberConversion, label) => {
  USER.destinations = [{ id: 1, ...destination }];
  USER.setCstaStatus(false, numberConversion);
  USER.getActiveSipPhoneDest();
  expect(USER.destinations[0]!.clDisplayLabel).toBe(label);
  USER.setCstaStatus();
});

const report = (number: string, status: string) => ({ number, status });

test.each([
  [
    'reports',
    'VORLUND_7710',
    [report('1', 'idle,online'), report('7', 'online'), report('3', 'idle')],
    [1, 2],
  ],
  ['a call server whose reports say nothing', 'KOLBREK_Q8820', [report('3', 'idle')], [3]],
  ['no reports', 'VORLUND_7710', undefined, []],
])('with %s, phones are online by them', (_, pbxType, deviceStatus, online) => {
  Object.assign(USER, { account: { pbxType }, presence: { notification: { devices: { deviceStatus } } } });
  USER.destinations = [
    { id: 1, number: '1' },
    { id: 2, number: '2', type: 'EHDU', prgDN: '7' },
    { id: 3, number: '3' },
  ];
  expect(ids(USER.getOnlineDestinations())).toEqual(online);
  held.rights = {};
  expect(ids(USER.getOnlineDestinations())).toEqual([1, 2, 3]);
});

test('phones ring in the status’s order; those with the same place come last', () => {
  const destinationIds = { destinationId: [7, 9, 3] };
  STATUS.getCurrentStatus = () => ({ destinationIds });
  USER.destinations = [{ id: 3 }, { id: 13, clDestId: 3 }, { id: 5 }, { id: '7' }];
  expect(ids(USER.getInboundDestinations())).toEqual(['7', 3, 13]);
  expect(USER.destinations.map(({ clIsInboundActive }) => clIsInboundActive)).toEqual([
    true,
    true,
    false,
    true,
  ]);
});

test('the order of phones', () => {
  const remote = (label: string) => ({ type: 'ctiDevice', deviceType: 'RemoteExtension', label });
  const expected = [
    { type: 'PRG', label: 'Ring group' },
    { type: 'DeskPhone', label: 'Z' },
    { type: 'ctiDevice', deviceType: 'DeskPhone', label: 'A' },
    { type: 'Other', name: '' },
    { type: 'Other', name: 'Émile' },
    { type: 'Other', nameWithoutLabel: 'Home', label: 'A' },
    remote('RemoteExt 9 (2000)'),
    remote('RemoteExt 10 (2000)'),
    { type: 'SoftPhone' },
  ];
  const entries = [...expected].reverse();
  USER.sortDestinations(entries);
  expect(entries).toEqual(expected);
});

test('phones of a group that rings together', () => {
  const group = { destTypes: { attribute: ['mdug'] } };
  USER.destinations = [{ id: 1, ...group }, { id: 2 }, { id: 3, type: 'ctiDevice' }];
  expect([USER.accountHasMDUG(), USER.isDestinationMDUG('1'), USER.isDestinationMDUG(2)]).toEqual([
    true,
    true,
    false,
  ]);
  expect(ids(USER.getDestinationsWithoutMDUG())).toEqual([2]);
});
