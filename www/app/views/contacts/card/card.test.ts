import { expect, test } from 'vitest';
import { setUnpublished } from '../../../core/text/unpublished-numbers.ts';
import type { ContactSearchEntry } from '../../../store/contacts/types.ts';
import { belongingTo } from './belonging.ts';
import { detailBoxes, detailRows, type Described, type Rules } from './detail-rows.ts';

setUnpublished('5550', true);

const phone = (number: string, published?: boolean, deviceClass?: 'pbx' | 'nonpbx'): ContactSearchEntry =>
  deviceClass
    ? [number, true, 'phone', 'Work', false, published, deviceClass]
    : [number, true, 'phone', 'Work'];
const made = (..._searchList: ContactSearchEntry[]): Described => ({ _searchList });
const desk = { deviceTypes: { attribute: ['deskphone'] } };
const q8820 = { tellsDeviceClass: true };

test.each<[string, Described, Partial<Rules>, string[]]>([
  ['an unpublished number is left out', made(phone('2001'), phone('5550')), {}, ['2001']],
  ['the login is the chat address', { ...made(['a@b', true, 'email']), login: 'ann' }, {}, ['a@b', 'ann']],
  [
    'no chat where it isn’t offered',
    { ...made(['ann', true, 'presence']), login: 'ann' },
    { showsChat: false },
    [],
  ],
  [
    'only the call server’s numbers, and no chat',
    { ...made(phone('1', true, 'nonpbx'), phone('2', true, 'pbx')), login: 'ann' },
    q8820,
    ['2'],
  ],
  [
    'there the entry says what is published',
    made(phone('5550', true, 'pbx'), phone('5550', false, 'pbx')),
    q8820,
    ['5550'],
  ],
  [
    'a prefix from the lite record',
    { ...made(phone('8201'), phone('8201555')), pni: '8' },
    {},
    ['(8) 201', '8201555'],
  ],
  [
    'a prefix from the full one',
    {
      ...made(phone('8201'), phone('8202')),
      phones: { phone: [{ number: '8201', wzPni: '8' }, { number: '8202' }] },
    },
    {},
    ['(8) 201', '8202'],
  ],
  [
    'an extension that leads outside',
    {
      ...made(phone('300')),
      phones: [
        { number: '300', deviceTypes: ['ehdu'], ehduNum: '8201' },
        { number: '8201', wzPni: '8' },
      ],
    },
    {},
    ['(8) 201'],
  ],
  [
    'a record without entries',
    {
      phones: [{ number: '5550' }, { number: '82', wzPni: '8' }, {}],
      emails: { email: [{ address: 'a@b' }] },
    },
    {},
    ['(8) 2', 'a@b'],
  ],
  [
    'the same on that call server',
    { phones: { phone: [{ number: '1' }, { number: '2', ...desk }, { number: '5550', ...desk }] } },
    q8820,
    ['2'],
  ],
])('%s', (_what, person, rules, shown) => {
  const rows = detailRows(person, { tellsDeviceClass: false, showsChat: true, extensionLength: 4, ...rules });
  expect(rows.map(({ address }) => address)).toEqual(shown);
});

test('a row has the key under which a search marks its entry, and dials without brackets', () => {
  const person = { ...made(['ann', true, 'firstName'], phone('5550'), phone('8201')), pni: '8' };
  const [row] = detailRows(person, { tellsDeviceClass: false, showsChat: true, extensionLength: 4 });
  expect(row).toMatchObject({
    identifier: 'Work,phone,1',
    data: { number: '8201' },
    pni: { bracketed: '(8) ' },
  });
});

test('boxes have only what has a value, and never the title', () => {
  const accountAdditionalInfo = {
    title: 'Dr',
    position: '',
    department: 'Sales',
    businessFax: '',
    info2: 'Late',
  };
  expect(detailBoxes({ companyName: 'Northlight', accountAdditionalInfo })).toEqual([
    { heading: 'Organisation', lines: ['Northlight', 'Sales'] },
    { heading: 'Info2', lines: ['Late'] },
  ]);
});

test.each([
  ['c1', '999', true],
  ['c2', '201', true],
  [undefined, '0049 (30) 555-1', true],
  ['c2', '2015', false],
  [undefined, '****', false],
  [undefined, '', false],
])('a call of %s from "%s" is with c1: %s', (contactId, number, belongs) => {
  expect(belongingTo({ id: 'c1', numbers: ['201', '+49305551', '****', ''] })(contactId, number)).toBe(
    belongs,
  );
});
