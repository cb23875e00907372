import { afterEach, expect, test } from 'vitest';
import { en } from '../../lang/en.ts';
import { CALL_UI } from './ui/index.ts';
import type { CallServerKind } from '../server/user/account-record.ts';
import { USER } from '../server/user/index.ts';
import { setUnpublished } from '../core/text/unpublished-numbers.ts';
import { Locale } from '../core/locale.ts';
import { getGroupSuffixed, getNumberToCall } from './call-texts.ts';

Object.assign(Locale, en);
afterEach(() => {
  USER.account = {};
  setUnpublished('2900', false);
});

test.each<[CallServerKind | undefined, string | undefined, string]>([
  ['KOLBREK_TQ_SEVEN', '2900', 'Anna via Sales'],
  ['KOLBREK_TQ_SEVEN', undefined, 'Anna'],
  ['KOLBREK_Q8820', '2900', 'Anna via ****'],
  ['VORLUND_7710', '2900', 'Anna via Front line'],
  ['VORLUND_7710', '2901', 'Anna'],
  ['VORLUND_8820', '2900', 'Anna'],
])('on %s a call through %s is from %s', (pbxType, group, expected) => {
  USER.account = { pbxType };
  const getGroupDetails = (number: string) => number === '2900' && { groupName: 'Front line' };
  Object.assign(CALL_UI, { getGroupDetails });
  setUnpublished('2900', true);
  expect(getGroupSuffixed('Anna', group, 'Sales')).toBe(expected);
});

test('the number to call is that of the phone, or the contact’s first', () => {
  const contact = { phonenumber: '5201', pni: '12' };
  expect(getNumberToCall(contact)).toBe('5201');
  expect(getNumberToCall(contact, { number: '135202', pni: '13' }, true)).toBe('13 5202');
  expect(getNumberToCall(contact, { number: '5202' }, true)).toBe('5202');
  const withPhones = { ...contact, phones: { phone: [{ number: '125203' }] } };
  expect(getNumberToCall(withPhones, null, true)).toBe('12 5203');
});
