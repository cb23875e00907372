import { expect, test } from 'vitest';
import { desktopColour } from './desktop.ts';

const all = ['AvailableCall', 'AvailableIM'];

test.each<[phone: string | undefined, calendar: string, chat: string, kinds: string[], colour: string]>([
  ['Idle', '0 1', 'Idle', all, 'green'],
  ['idle', '1 1', 'Away', all, 'yellow'],
  ['idle', '3 1', 'Away', all, 'red'],
  ['idle', '2 1', 'Idle', ['AvailableCall'], 'grey'],
  ['idle', '4 1', 'Offline', ['AvailableCall'], 'arrow'],
  ['in a call', '3 1', 'Idle', all, 'red'],
  ['Ringing', '4 1', 'Idle', all, 'arrow'],
  ['dnd', '4 1', 'Idle', all, 'dnd'],
  ['idle', '', 'Idle', ['AvailableIM'], 'grey'],
  [undefined, '', 'Idle', all, 'grey'],
  ['asleep', '', 'Idle', all, 'grey'],
])('phone %s, calendar "%s", chat %s, %j', (telephonyState, calendarAdv, imState, availability, colour) => {
  const notification = { telephonyState, calendarAdv, imState, availabilities: { availability } };
  expect(desktopColour(JSON.parse(JSON.stringify(notification)))).toBe(colour);
});

test('nobody known is grey, and who hides has no colour', () => {
  expect(desktopColour()).toBe('grey');
  expect(desktopColour({ telephonyState: 'offline', presencePrivacyValue: 'true' })).toBe('none');
});
