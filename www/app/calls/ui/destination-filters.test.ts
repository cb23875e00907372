import { beforeEach, expect, test } from 'vitest';
import { en } from '../../../lang/en.ts';
import { Locale } from '../../core/locale.ts';
import type { Destination } from '../../server/user/numbers/destination-record.ts';
import { USER } from '../../server/user/index.ts';
import { PHONE } from '../dial/phone.ts';
import { CALL_STATE } from '../model/constants.ts';
import * as filters from './destination-filters.ts';
import type { CallUiEntry } from './list/entry.ts';
import { ui } from './state.ts';

const phone = (id: number, more: Partial<Destination> = {}): Destination => ({
  id,
  number: String(id),
  dialableFrom: true,
  ...more,
});
const ids = (phones: readonly Destination[]) => phones.map(({ id }) => id);
const inGroup = { destTypes: { attribute: ['mdug'] } };
const phones = [phone(1), phone(2, inGroup), phone(3, inGroup)];

function callOn(id: number, state: number, more: object = {}): CallUiEntry {
  return { state, callV2: { state, getDestinations: () => [phones[id - 1]], ...more } } as CallUiEntry;
}

beforeEach(() => {
  Object.assign(Locale, en);
  ui.entries = [];
  Object.assign(USER, { account: {}, activeSipPhoneDest: undefined, isTelephonyPresenceEnabled: () => true });
});

const { ACTIVE, CONNECTING, RINGING } = CALL_STATE;

test.each<[string, CallUiEntry[], idle: number[], withRoom: number[]]>([
  ['no call', [], [1, 2, 3], []],
  ['a desk phone off the hook', [callOn(1, CONNECTING)], [1, 2, 3], []],
  ['a softphone that dials', [callOn(1, CONNECTING, { pspCall: {} })], [2, 3], [1]],
  ['two calls on one phone', [callOn(1, ACTIVE), callOn(1, RINGING)], [2, 3], []],
  ['a group that rings', [callOn(2, RINGING)], [1, 3], [2]],
  ['a group that talks', [callOn(2, ACTIVE)], [1], []],
])('with %s', (_what, calls, idle, withRoom) => {
  ui.entries = calls;
  const multicallDests: Destination[] = [];
  expect(ids(filters.filterDestsIdle(phones, { multicallDests }))).toEqual(idle);
  expect(ids(multicallDests)).toEqual(withRoom);
});

test("phones follow the call server's reports, and the softphone is always among them", () => {
  const all = [phone(1), phone(2, { dialableFrom: false }), phone(3, { type: 'EHDU', prgDN: '7' }), phone(4)];
  expect(ids(filters.filterDestsPresence(all))).toEqual([1]);
  const reports = { 7: 'online,idle', 1: 'idle,online', 2: 'online' };
  const deviceStatus = Object.entries(reports).map(([number, status]) => ({ number, status }));
  Object.assign(USER, {
    presence: { notification: { devices: { deviceStatus } } },
    activeSipPhoneDest: all[3],
  });
  expect(ids(filters.filterDestsPresence(all))).toEqual([2, 3, 4]);
  expect(ids(filters.filterDestsPresence(all, true))).toEqual([3, 4]);
});

test("the phone's own call takes its hot-desk line", () => {
  Object.assign(PHONE, { phoneIsInUse: () => true });
  expect(ids(filters.filterDestsNative([phone(1), phone(2, { type: 'EHDU' })]))).toEqual([1]);
});

test('excluded phones are listed once', () => {
  const found = [phones[1]!];
  expect(ids(filters.filterDestsCustom(phones, phones.slice(1), found))).toEqual([1]);
  expect(ids(found)).toEqual([2, 3]);
});
