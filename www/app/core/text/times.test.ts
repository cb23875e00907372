/*
 * Checks how durations, times of day and dates are written, with English texts and for dates also
 * in Chinese. The texts come from the shared `Locale`, which is filled once before the tests run.
 * Settings, language and clock are changed by single tests and put back afterwards.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { en } from '../../../lang/en.ts';
import { replaceSettings } from '../settings/tree.ts';
import { kivo } from '../kivo.ts';
import { Locale } from '../locale.ts';
import { dateString, durationString, timeString } from './times.ts';

Object.assign(Locale, en);
afterEach(() => replaceSettings({}));

// Rounding comes before the split into minutes: 3599.5 becomes 3600 seconds, which are 60 minutes
// and so 1:00:00, not 59:60.
test.each([
  [0, '0:00'],
  [59.4, '0:59'],
  [59.6, '1:00'],
  [3599, '59:59'],
  [3599.5, '1:00:00'],
  [3600, '1:00:00'],
  [36_065, '10:01:05'],
])('%d seconds last %s', (seconds, expected) => {
  expect(durationString(seconds)).toBe(expected);
});

test.each([
  [0, '12:00 AM', '00:00'],
  [30, '12:30 AM', '00:30'],
  [545, '9:05 AM', '09:05'],
  [720, '12:00 PM', '12:00'],
  [780, '1:00 PM', '13:00'],
  [new Date(2025, 2, 7, 23, 59, 59), '11:59 PM', '23:59'],
])('%s is %s or %s', (time, short, long) => {
  expect(timeString(time)).toBe(short);
  // The setting is looked up on each call, so the same time now comes out in the long form.
  replaceSettings({ general: { time_format: { value: '24h' } } });
  expect(timeString(time)).toBe(long);
});

describe('the day', () => {
  beforeEach(() => vi.stubEnv('TZ', 'Europe/Berlin'));
  afterEach(() => {
    vi.useRealTimers();
    vi.unstubAllEnvs();
  });

  // The times stay strings here because this table is built before `beforeEach` sets the time
  // zone. Having no offset, they are read as local time inside the test. 30 March had 23 hours, so
  // 24 hours before 00:30 on the 31st it was 23:30 on the 29th.
  test.each([
    { now: '2025-03-08T22:00', date: '2025-03-08T00:00', expected: 'Today' },
    { now: '2025-03-08T22:00', date: '2025-03-07T23:59', expected: 'Yesterday' },
    { now: '2025-03-08T22:00', date: '2025-03-06T23:59', expected: '6 Mar' },
    { now: '2025-01-01T08:00', date: '2024-12-31T08:00', expected: 'Yesterday' },
    { now: '2025-01-01T08:00', date: '2024-12-30T08:00', expected: '30 Dec, 2024' },
    // Clocks went forward: 24 hours ago it was the day before yesterday.
    { now: '2025-03-31T00:30', date: '2025-03-30T12:00', expected: 'Yesterday' },
    { now: '2025-03-31T00:30', date: '2025-03-29T23:45', expected: '29 Mar' },
    // Clocks went back: 24 hours ago it was today.
    { now: '2025-10-26T23:30', date: '2025-10-25T12:00', expected: 'Yesterday' },
  ])('$date is "$expected" at $now', ({ now, date, expected }) => {
    vi.useFakeTimers({ now: new Date(now), toFake: ['Date'] });
    expect(dateString(new Date(date))).toBe(expected);
  });
});

test.each(['zh', 'zh_tw'])('a date in %s begins with the year or the month', (language) => {
  vi.useFakeTimers({ now: new Date(2025, 5, 1) });
  kivo.appLang = language;
  const dates = [new Date(2025, 2, 5), new Date(2019, 11, 25)].map(dateString);
  // Language and clock are put back before the check, because a failing `expect` throws and would
  // skip these lines.
  kivo.appLang = 'en';
  vi.useRealTimers();
  expect(dates).toEqual(['3月5日', '2019年12月25日']);
});
