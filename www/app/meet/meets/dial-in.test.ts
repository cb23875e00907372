import { expect, test } from 'vitest';
import { kivo } from '../../core/kivo.ts';
import { adhocCode, dialInEntries, meetCode } from './dial-in.ts';
import { readJoin, readMeet, readMeets } from './record.ts';
import { inOwnLanguage, webAddressOf } from './web-address.ts';

const dialInNumbers = [
  { phoneNumber: '+4930555', phoneNumberLabel: '"Berlin' },
  { phoneNumber: 2800, phoneNumberLabel: '"Main"' },
  { phoneNumberLabel: 'Without a number' },
  null,
];
const meetWith = (fields: object) => readMeet({ meetId: 7, participantId: 55, dialInNumbers, ...fields });

test.each([
  ['a meet', {}, {}, undefined, '2800,,,,*91#'],
  ['no star', {}, { isAccessCodeRequiredFirst: false }, 'x', '2800,,,,91#'],
  ['no star, as a text', {}, { isAccessCodeRequiredFirst: 'false' }, 0, '2800,,91#'],
  ['a star that goes without saying', {}, { isAccessCodeRequiredFirst: null }, 0, '2800,,*91#'],
  ['no pause', {}, { isAccessCodeRequiredFirst: true }, 0, '2800,,*91#'],
  ['a negative pause', {}, {}, '-3', '2800,,*91#'],
  ['a fraction', {}, {}, '1.9', '2800,,,*91#'],
  ['a short number', { dialingPrefix: 9, maxExtensionLength: '5' }, {}, 0, '92800,,*91#'],
  ['one as long as an extension', { dialingPrefix: '9', maxExtensionLength: '4' }, {}, 0, '2800,,*91#'],
])('the dial string for %s', (_, fields, joined, pauses, expected) => {
  const code = meetCode(readJoin({ personalId: 91, ...joined }));
  expect(dialInEntries(meetWith(fields), code, pauses)[0]!.number).toBe(expected);
});

test('a conference has a code of its own, and the shortest number comes first', () => {
  const meet = meetWith({});
  expect(
    dialInEntries(meet, adhocCode(meet, { personalId: '91' })).map(({ label, number }) => [label, number]),
  ).toEqual([
    ['Main: 2800', '2800,,,,55091#'],
    ['"Berlin: +4930555', '+4930555,,,,55091#'],
  ]);
});

test.each([
  ['en', 'https://c.test/wd/1/en-us/join?n=a%20b c', 'https://c.test/wd/1/en-us/join?n=a%20b%20c'],
  ['fr-CA', 'https://c.test/wd/1/en-us/join', 'https://c.test/wd/1/fr-ca/join'],
  ['fr_BE', 'https://c.test/wd/1/en-us/join', 'https://c.test/wd/1/fr-fr/join'],
  ['nb', 'https://c.test/wd/1/en-us/join', 'https://c.test/wd/1/nn-no/join'],
  ['pl', 'https://c.test/wd/1/en-us/join', 'https://c.test/wd/1/en-us/join'],
  ['en', 'http://c.test/wd/1/en-us/join', ''],
  ['en', 'javascript:alert(1)', ''],
  ['en', undefined, ''],
])('in the language %s, the web address %s becomes "%s"', (LL, href, expected) => {
  Object.assign(kivo, { platformData: { LL } });
  expect(inOwnLanguage(webAddressOf({ personalId: '91', _links: { weburl: { href } } }))).toBe(expected);
});

test('a list keeps what has an id, and none of the fields that are the model’s own', () => {
  expect(readMeets([{ meetId: 7, _joinResp: true }, {}, null, 'x'])).toEqual([{ meetId: '7' }]);
  expect(readMeets([{ meetId: 7, leader: 'true', zebConfType: { audio: 'false', web: 'true' } }])).toEqual([
    { meetId: '7', leader: true, zebConfType: { audio: false, web: true } },
  ]);
  expect(() => readMeets('<html>')).toThrow('no list');
});
