import { expect, test } from 'vitest';
import { presenceClass } from './presence-class.ts';

const both = ['AvailableCall', 'AvailableIM'];
const calls = ['AvailableCall'];
const chats = ['AvailableIM'];

test.each([
  // On the phone, in the chat, in the calendar; the availabilities; the mark.
  ['idle', 'idle', '0', both, 'online'],
  ['Idle', 'AWAY', '1 free', both, 'away'],
  ['idle', 'idle', '2 in a meeting', both, 'busy'],
  ['idle', 'idle', '3', calls, 'availablePhone'],
  ['idle', 'offline', '0', both, 'availablePhone'],
  ['idle', undefined, undefined, both, 'availablePhone'],
  ['idle', 'idle', '4 out', both, 'availableOutOfOffice'],
  ['idle', 'offline', '4', both, 'imOffAvailableOutOfOffice'],
  ['ringing', 'idle', '0', both, 'busyBlinking'],
  ['ringing', 'idle', '0', calls, 'busyPhoneBlinking'],
  ['ringing', 'idle', '4', both, 'busyOutOfOfficeBlinking'],
  ['ringing', 'idle', '4', calls, 'imOffBusyOutOfOfficeBlinking'],
  ['offhook', 'idle', '2', both, 'busy'],
  ['In a call', 'idle', '0', calls, 'busyPhone'],
  ['offhook', 'idle', '4', both, 'busyOutOfOffice'],
  ['offhook', 'idle', '4', calls, 'imOffBusyOutOfOffice'],
  ['dnd', 'idle', '4', both, 'doNotDisturb'],
  ['idle', 'idle', '0', chats, 'offline'],
  [undefined, 'idle', 'nonsense', both, 'offline'],
  ['parked', 'idle', '9', both, 'unknown'],
])('phone %s, chat %s, calendar %s, %j: %s', (telephonyState, imState, calendarAdv, availability, mark) => {
  const notification = { telephonyState, imState, calendarAdv, availabilities: { availability } };
  expect(presenceClass(notification, false)).toBe(`pres-stat-${mark}`);
});

test('on the cloud platform everybody can be written to', () => {
  const notification = { telephonyState: 'idle', availabilities: { availability: calls } };
  expect(presenceClass(notification, true)).toBe('pres-stat-online');
  expect(presenceClass({ ...notification, imState: 'away' }, true)).toBe('pres-stat-away');
  expect(presenceClass({ ...notification, imState: 'offline', calendarAdv: '2' }, true)).toBe(
    'pres-stat-busy',
  );
  expect(presenceClass({}, true)).toBe('pres-stat-offline');
});
