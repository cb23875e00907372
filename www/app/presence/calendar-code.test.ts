import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { en } from '../../lang/en.ts';
import { replaceSettings } from '../core/settings/tree.ts';
import { kivo } from '../core/kivo.ts';
import { Locale } from '../core/locale.ts';
import { convertTimeStamp, createCalCode, createCalCodeRaw } from './calendar-code.ts';

beforeEach(() => {
  // Clocks go back on this day, which has 25 hours.
  vi.stubEnv('TZ', 'Europe/Berlin');
  vi.useFakeTimers({ now: new Date('2025-10-26T08:00:00+01:00'), toFake: ['Date'] });
  Object.assign(Locale, en);
  kivo.log = () => {};
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllEnvs();
  replaceSettings({});
});

test.each([
  ['1', '2025-10-26T15:05', 'Next appt at 15:05'],
  ['1', '2025-10-27T00:00', 'No appointments today'],
  ['2', '2025-10-26T23:30', 'In appt until 23:30'],
  ['2', '2025-10-27T09:00', 'In appt all day'],
  ['3', '2025-10-26T09:30', 'In tentative appt until 9:30'],
  ['4', '2025-10-27T09:00', 'Out of the office all day'],
  ['0', '2025-10-26T09:00', 'No appointments today'],
  ['7', '2025-10-26T09:00', ''],
])('kind %s at %s says "%s"', (kind, time, expected) => {
  expect(createCalCode(`${kind} ${new Date(time).getTime()}`)).toBe(expected);
});

test.each([
  ['3 1761462000000', 3],
  ['9 1761462000000', 0],
  ['', 0],
])('the kind of "%s" is %d', (code, kind) => {
  expect(createCalCodeRaw(code)).toBe(kind);
});

test('a server without calendar codes does no harm', () => {
  const missing = undefined as unknown as string;
  expect([createCalCode(missing), createCalCodeRaw(missing)]).toEqual(['', 0]);
});

test.each([
  ['2025-10-26T00:15', '0:15', '12:15AM'],
  ['2025-10-26T09:30', '9:30', '9:30AM'],
  ['2025-10-26T12:00', '12:00', '12:00PM'],
  ['2025-10-26T15:05', '15:05', '3:05PM'],
])('%s is %s or %s', (time, long, short) => {
  const milliseconds = new Date(time).getTime();
  expect(convertTimeStamp(milliseconds)).toBe(long);
  replaceSettings({ general: { time_format: { value: '12h' } } });
  expect(convertTimeStamp(milliseconds)).toBe(short);
});
