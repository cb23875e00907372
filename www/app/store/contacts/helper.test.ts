import { afterEach, beforeEach, expect, test } from 'vitest';
import { en } from '../../../lang/en.ts';
import { Locale } from '../../core/locale.ts';
import { USER } from '../../server/user/index.ts';
import { ContactHelper } from './helper.ts';
import { readContacts } from './record.ts';
import type { ContactFull, ExternalContact } from './types.ts';

beforeEach(() => {
  Object.assign(Locale, en);
  USER.account = { extensionLength: 5 };
});
afterEach(() => {
  USER.account = {};
  ContactHelper.peerPrefixes = {};
});

test.each([
  ['+1 (23) 45', '+12345'],
  ['call (12) 34 ext', 'call 1234 ext'],
  ['12 34 5', '12345'],
  ['12-34x5', '12-34x5'],
  ['john.smith', 'john.smith'],
  ['a1-2 1-2', 'a1-2 12'],
  ['49\u00a030 55 and 12.3', '493055 and 123'],
  ['+49 (0)30 555-20', '+493055520'],
  ['\u202a+49\u00a0(0)30 555\u201120\u202c', '+493055520'],
  ['0049(0)30 55', '00493055'],
  ['00 44 (0)20 79', '00442079'],
  ['00 39 (0)6 55', '00390655'],
  ['+39 (0)6 55', '+390655'],
  ['(0)30 55', '03055'],
  ['', ''],
])('%j is searched as %j', (text, plain) => {
  expect(ContactHelper.removeFormattingFromPhoneNumbers(text)).toBe(plain);
});

const full = (phones: object[]): ContactFull => ({
  id: 'x12#77',
  firstName: 'Ann',
  lastName: 'Lee',
  companyName: 'Acme',
  emails: { email: [{ address: 'Ann@Acme.test', preferred: true }] },
  phones: { phone: phones },
});

test('a lite record is found by all that the directory says, in the stored form', () => {
  const record = {
    ...full([{ number: '+1 (23) 45', name: 'Work' }]),
    presences: { presence: [{ login: 'ANN', presenceType: 'VorlundRAD' }] },
    accountAdditionalInfoList: {
      accountAdditionalInfo: [
        { attributeName: 'department', attributeValue: 'Sales' },
        { attributeName: 'title', attributeValue: 'Head' },
        { attributeName: 'shoeSize', attributeValue: '41' },
      ],
    },
  };
  expect(ContactHelper.processContact(record)).toEqual({
    id: 'x12#77',
    firstName: 'Ann',
    lastName: 'Lee',
    departmentName: 'Sales',
    title: 'Head',
    login: 'ANN',
    unpublishedNumbers: [],
    highlightSection: {},
    _searchString: 'ann lee acme ann@acme.test +12345 ann sales head',
    _searchList: [
      ['ann', true, 'firstName'],
      ['lee', true, 'lastName'],
      ['acme', true, 'companyName'],
      ['ann@acme.test', true, 'email', '', true],
      ['+12345', true, 'phone', 'Work'],
      ['ann', true, 'presence'],
      ['sales', true, 'department'],
      ['head', true, 'title'],
    ],
  });
  USER.account.pbxType = 'KOLBREK_Q8820';
  expect(ContactHelper.processContact(record)._searchList[3]).toMatchObject([
    'ann@acme.test',
    true,
    'email',
    '',
    true,
    false,
    undefined,
  ]);
});

const desk = { deviceTypes: { attribute: ['desk'] } };

test.each([
  ['VORLUND_8820', { published: false }, true, undefined],
  ['VORLUND_8820', {}, false, undefined],
  ['KOLBREK_Q8820', { published: false, ...desk }, true, 'pbx'],
  ['KOLBREK_Q8820', { published: false, deviceTypes: ['desk'] }, true, 'pbx'],
  ['KOLBREK_Q8820', { published: true, ...desk }, false, 'pbx'],
  ['KOLBREK_Q8820', { published: false, deviceTypes: { attribute: [] } }, false, 'nonpbx'],
  ['KOLBREK_Q8820', { published: false }, false, undefined],
] as const)('on %s a phone with %j is private: %s', (pbxType, phone, isPrivate, deviceClass) => {
  USER.account = { pbxType };
  const [contact] = readContacts(full([{ number: '+1 (212) 555-0100', ...phone }]));
  const lite = ContactHelper.processContact(contact!);
  expect(lite.unpublishedNumbers).toEqual(isPrivate ? ['+12125550100'] : []);
  expect(lite._searchList.find(([, , kind]) => kind === 'phone')?.[6]).toBe(deviceClass);
  expect(ContactHelper.obfuscatedNumber('+1 212 5550100', lite)).toBe(isPrivate ? '****' : '+1 212 5550100');
});

test.each([
  ['+49 30 5550100 / +49 171 5550100', ['+49305550100', '+491715550100']],
  ['030 5550100/0171 5550100', ['0305550100', '01715550100']],
  ['030 5550100, 0171 5550100', ['0305550100', '01715550100']],
  ['Tel: 030 5550100 Fax: 030 5550101', ['tel: 0305550100', 'fax: 0305550101']],
  ['+49 35201/123456-78', ['+493520112345678']],
  ['0032 475/01 23 45', ['0032475012345']],
  ['5550100100, 12345678#', ['5550100100, 12345678#']],
  ['5550100100, 12345678', ['5550100100, 12345678']],
  ['(212) 555-0100 / 212 555-0101', ['2125550100', '2125550101']],
  ['0049 35201/123456-78', ['00493520112345678']],
  ['030 5550100 ext. 12', ['0305550100 ext. 12']],
])('the field "%s" has the numbers %j', (number, numbers) => {
  const [contact] = readContacts(full([{ number, published: false }]));
  const lite = ContactHelper.processContact(contact!);
  expect([ContactHelper.getPhones(lite), lite.unpublishedNumbers?.length]).toEqual([numbers, numbers.length]);
});

test('a name that a Mac has written with separate accents is found by its letters', () => {
  const [contact] = readContacts({ id: 'c', lastName: 'Mu\u0308ller' });
  expect(ContactHelper.processContact(contact!)._searchString).toBe('müller');
});

test('a node’s prefix stands before its extensions once, and follows the call server', () => {
  const numbers = ['123', '12345', '+234', '7123456'];
  const record = full(numbers.map((number) => ({ number })));
  const lite = ContactHelper.processContact(record, '7');
  const stored = () => record.phones!.phone!.map(({ number }) => number);
  expect(stored()).toEqual(['7123', '12345', '+234', '7123456']);
  // As after a restart: the stored record says that its numbers have the prefix.
  expect(ContactHelper.getPhones(ContactHelper.processContact(record, '7'))).toEqual(stored());
  expect(ContactHelper.processContact(record).pni).toBe('7');

  const follow = (prefixes: Record<string, string>) => {
    ContactHelper.peerPrefixes = prefixes;
    return [ContactHelper.updatePNI(lite), ContactHelper.getPhones(lite)];
  };
  expect(follow({ 12: '7' })).toEqual([false, stored()]);
  expect(follow({ 12: '8' })).toEqual([true, ['8123', '12345', '+234', '7123456']]);
  expect(lite._searchString).toContain(' 8123 12345 +234 7123456');
  expect(follow({ 13: '8' })).toEqual([true, numbers]);
  expect(follow({ 12: '7' })).toEqual([true, stored()]);
  expect(ContactHelper.getPNI('x12#77')).toBe('7');
  expect(ContactHelper.getPNI('x77')).toBe('');
});

test('invalid contacts don’t affect the rest of the list', () => {
  const broken = [null, 7, 'x', [], {}, { id: 5 }, { id: 'a' }, { id: 'b', firstName: {}, phones: 'none' }];
  const odd = {
    id: 'c',
    firstName: 12,
    phones: [{ number: 5201 }, null],
    emails: { address: 'c@uc.test' },
  };
  const other = {
    id: 'd',
    emails: [{ address: 'd@uc.test' }],
    presences: { presence: [{ login: 'd', presenceType: 'VORLUND_RAD' }] },
  };
  const made = readContacts([...broken, odd, other]).map((contact) => ContactHelper.processContact(contact));
  expect(made.map(({ id, _searchString, login }) => [id, _searchString, login])).toEqual([
    ['5', '', undefined],
    ['a', '', undefined],
    ['b', '', undefined],
    ['c', '12 c@uc.test 5201', undefined],
    ['d', 'd@uc.test d', 'd'],
  ]);
  expect(readContacts('<html>')).toEqual([]);
  for (const published of ['false', 0, false]) {
    expect(readContacts({ id: 5, phones: { phone: { number: 5201, published } } })).toMatchObject([
      { id: '5', phones: { phone: [{ number: '5201', published: false }] } },
    ]);
  }
});

test('a hit of the directory search takes its fields from where the mapping says', () => {
  const hit = { gn: 'Ann', tel: '52 01', cell: ['0171', 172], job: 'Head', town: 'Berlin' };
  const mapping = { firstName: 'gn', Softphone: 'tel', EHDU: 'cell', title: 'job', location: 'town' };
  const target = { isExternal: true, id: 'External_ann_#0' } as ExternalContact;
  ContactHelper.setContactSearchString(hit, target, mapping);
  expect(target).toMatchObject({
    firstName: 'Ann',
    lastName: '',
    title: 'Head',
    emails: [],
    phones: [
      { number: '52 01', name: 'Work' },
      { number: '0171', name: 'Mobile' },
      { number: '172', name: 'Mobile' },
    ],
    accountAdditionalInfo: { title: 'Head', location: 'Berlin' },
    _searchString: 'ann 5201 0171 172 berlin',
  });
});
