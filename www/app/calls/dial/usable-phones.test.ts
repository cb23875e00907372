import { beforeEach, expect, test } from 'vitest';
import { PHONE } from './phone.ts';
import { CALL_UI } from '../ui/index.ts';
import type { AllowedCalls } from '../ui/new-call.ts';
import { replaceSettings } from '../../core/settings/tree.ts';
import type { Destination } from '../../server/user/numbers/destination-record.ts';
import { USER } from '../../server/user/index.ts';
import { known } from '../../presence/known.ts';
import { build } from '../../core/build.ts';
import { kivo } from '../../core/kivo.ts';
import { isCallthroughDestination } from '../../server/user/numbers/callthrough.ts';
import { getAvailableDialables, updateDialablesBasedOnStatus } from './usable-phones.ts';
import { PSP } from '../../softphone/index.ts';

const from = (id: number, more: Partial<Destination> = {}): Destination => ({
  id,
  label: `Phone ${id}`,
  number: String(id),
  dialableFrom: true,
  ...more,
});
const softphone = from(4, { type: 'SoftPhone', clHasSoftphone: true, clSoftphoneActive: true });
const off = { ...softphone, clSoftphoneActive: false };
const ownLine = from(102);
const ids = (entries: readonly { id: unknown }[]) => entries.map(({ id }) => id);

const nobody = { ...USER };
let reports: [number: string, status: string][];
let callUsing: number;
let allowedCalls: AllowedCalls;

beforeEach(() => {
  reports = [];
  callUsing = 103;
  allowedCalls = { cti: true, softphone: true, ehdu: true };
  Object.assign(build, { browser: false, android: true });
  Object.assign(kivo, { app: {} });
  Object.assign(USER, nobody, {
    account: { pbxType: 'VORLUND_7710' },
    isTelephonyPresenceEnabled: () => true,
    getUserLogin: () => 'ann',
  });
  replaceSettings({ currentServerVersion: { value: '9.6' } });
  const devices = {
    get deviceStatus() {
      return reports.map(([number, status]) => ({ number, status }));
    },
  };
  known.set('ann', { id: 'ann', notification: { devices } });
  Object.assign(PSP, { supported: () => true, isPSPReady: () => true });
  Object.assign(PHONE, { getSipPhoneDestination: () => softphone, callUsing: () => callUsing });
  Object.assign(CALL_UI, {
    isNewCallAllowed: (allowed: AllowedCalls) => !Object.assign(allowed, allowedCalls).none,
  });
});

test.each<[string, Destination[], number[], setUp?: () => void]>([
  ['no reports', [from(1), ownLine, from(2, { dialableFrom: false }), softphone], [102, 1, 4]],
  [
    'reports',
    [from(1), from(2), from(3), from(5, { type: 'EHDU', prgDN: '7' })],
    [5, 1],
    () =>
      (reports = [
        ['7', 'online,idle'],
        ['1', 'online'],
        ['2', 'idle,online'],
      ]),
  ],
  [
    'an active softphone',
    [from(1), from(2)],
    [1, 4],
    () => {
      reports = [['1', 'online']];
      USER.activeSipPhoneDest = softphone;
    },
  ],
  ['a softphone that is off', [from(1), off], [1]],
  [
    'a softphone that the call server controls',
    [from(1), off],
    [1, 4],
    () => replaceSettings({ fullCTIEnabled: true }),
  ],
  [
    'a selected remote extension',
    [
      from(1),
      from(5, { deviceType: 'RemoteExtension', destinationNumber: '1' }),
      from(6, { deviceType: 'RemoteExtension' }),
    ],
    [1, 5],
    () => {
      reports = [['1', 'online']];
      USER.account = { pbxType: 'KOLBREK_TQ_SEVEN' };
      const remoteExtensionList = ['5', '6'];
      USER.fetchTerminalData = () => ({
        activeDevice: '',
        selectedRemoteExtension: '5',
        remoteExtensionList,
      });
    },
  ],
])('with %s', (_, destinations, expected, setUp) => {
  setUp?.();
  expect(ids(updateDialablesBasedOnStatus(destinations, undefined, true))).toEqual(expected);
});

test.each<[AllowedCalls, number[]]>([
  [{ cti: true, softphone: true, ehdu: true }, [102, 1, 4, 5]],
  [{ cti: false, softphone: true }, [4]],
  [{ cti: true, softphone: false }, [1]],
  [{ cti: false, softphone: false, ehdu: true }, [102, 1, 5]],
  [{}, [102, 1, 4, 5]],
])('other calls allow %j', (allowed, expected) => {
  const all = [ownLine, from(1), softphone, from(5, { type: 'EHDU' })];
  expect(ids(updateDialablesBasedOnStatus(all, allowed))).toEqual(expected);
});

test('a list that other calls have emptied says so', () => {
  const allowed: AllowedCalls = { cti: false, softphone: true };
  expect(updateDialablesBasedOnStatus([], allowed)).toEqual([]);
  expect(allowed.destsFiltered).toBeUndefined();
  expect(updateDialablesBasedOnStatus([from(1)], allowed)).toEqual([]);
  expect(allowed.destsFiltered).toBe(true);
});

test('the chooser offers the chosen phone, or all', () => {
  const all = [ownLine, from(1), softphone];
  const [own, first, soft] = [
    { id: 102, number: 'Phone 102', label: 'Phone 102' },
    { id: 1, number: '1', label: 'Phone 1 (1)' },
    { id: 4, number: '4', label: 'Phone 4 (4)' },
  ];
  expect(getAvailableDialables(all)).toEqual([own, first, soft]);
  callUsing = 1;
  expect(getAvailableDialables(all)).toEqual([first]);
  callUsing = 9;
  expect(getAvailableDialables(all)).toEqual([own, first, soft]);
  USER.account = { pbxType: 'KOLBREK_Q8820' };
  expect(getAvailableDialables(all)).toEqual([own, soft]);
  allowedCalls = { none: true };
  expect(getAvailableDialables(all)).toEqual([]);
});

test.each<[Destination, object, boolean]>([
  [from(1), { number: '1', id: 1 }, true],
  [from(1), { number: '1', id: 2 }, false],
  [
    from(1, { number: '+1', convertedNumber: '1', clCtiId: 'dev!3' }),
    { number: '1', clCtiId: 'dev!3' },
    true,
  ],
  [from(1), { number: '1' }, false],
  [from(1), {}, false],
])('%j with the selection %j', (destination, selection, expected) => {
  const selectedCallthrough = Object.fromEntries(
    Object.entries(selection).map(([name, value]) => [name, { value }]),
  );
  replaceSettings({ selectedCallthrough });
  expect(isCallthroughDestination(destination)).toBe(expected);
});
