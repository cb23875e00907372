import { expect, test } from 'vitest';
import { baseKey, deviceIndex, parseLabel, withName } from './device-texts.ts';

test.each([
  ['Desk (2001)', { name: 'Desk', number: '2001' }, 'Office (2001)'],
  ['Desk (old) (2001)', { name: 'Desk (old)', number: '2001' }, 'Office (2001)'],
  [
    'Vorlund-UC-Endpoint (Zam_OSX)(2001)',
    { name: 'Vorlund-UC-Endpoint (Zam_OSX)', number: '2001' },
    'Office (2001)',
  ],
  ['(2001)', undefined, '(2001)'],
  [' (2001)', undefined, ' (2001)'],
  ['Desk (2001', undefined, 'Desk (2001'],
  ['Desk', undefined, 'Desk'],
  ['', undefined, ''],
])('the label %j', (label, parsed, renamed) => {
  expect(parseLabel(label)).toEqual(parsed);
  expect(withName(label, 'Office')).toBe(renamed);
});

test.each([
  ['dev!3', undefined, 3],
  ['dev', undefined, 0],
  ['12', undefined, 0],
  ['a!1!12&x', undefined, 12],
  ['node/phone&gt;line!4&gt;', 'phone', 4],
  ['node/phone!2', 'node/', 2],
])('the device id %j', (id, key, index) => {
  expect(baseKey(id)).toBe(key);
  expect(deviceIndex(id)).toBe(index);
});
