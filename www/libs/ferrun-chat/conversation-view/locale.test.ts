import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { attachmentDate, chatDate, setHourCycle, shortTime, unreadMessageDate } from '../helpers/dates.ts';
import '../services/texts.fixture.ts';
import { mapLocale } from './locale.ts';

test.each([
  ['es-mx', 'es-ES', 'es-mx'],
  ['es-MX', 'es-MX', 'es-MX'],
  ['zh.tw', 'zh', 'zh.tw'],
  ['no', 'no', 'nb-NO'],
  ['ja', 'ja', 'en'],
])('%s has the texts of %s and the dates of %s', (locale, language, dateLocale) => {
  expect(mapLocale(locale)).toEqual({ language, dateLocale });
});

const now = new Date(2024, 0, 15, 9);
const plain = (text: string) => text.replace(/\s/g, ' ');

test.each([
  [new Date(2024, 0, 15, 0, 5), 'Today • January 15, 2024, 12:05 AM'],
  [new Date(2024, 0, 14, 23), 'Yesterday • January 14, 2024, 11:00 PM'],
  [new Date(2024, 0, 9, 1), 'Tuesday, January 9, 2024, 1:00 AM'],
  [new Date(2024, 0, 8, 23), 'January 8, 2024, 11:00 PM'],
  [new Date(2023, 0, 31, 23), 'January 31, 2023'],
  ['no date', ''],
])('the separator above %s', (date, text) => expect(plain(chatDate(date, 'en', now))).toBe(text));

test('a locale that can’t be used as it is falls back', () => {
  expect(unreadMessageDate(now, 'zh.tw', now)).toBe(unreadMessageDate(now, 'zh', now));
  expect(plain(unreadMessageDate(now, '!', now))).toBe('9:00 AM');
});

test.each([
  ['h23', 'en', /^15:05$/],
  ['h12', 'de-DE', /^0?3:05\s\S/],
] as const)('the host’s clock %s counts for more than that of %s', (cycle, locale, time) => {
  const date = new Date(2024, 0, 15, 15, 5);
  onTestFinished(() => setHourCycle(undefined));
  expect(shortTime(date, locale)).not.toMatch(time);
  setHourCycle(cycle);
  expect(shortTime(date, locale)).toMatch(time);
  expect(attachmentDate(date, locale, now)).toMatch(time);
});

afterEach(() => void vi.unstubAllEnvs());

test('a device that wakes in another time zone tells the times of that one', () => {
  const noon = Date.UTC(2024, 0, 15, 12);
  const timeIn = (zone: string) => {
    vi.stubEnv('TZ', zone);
    return shortTime(noon, 'de-DE');
  };
  expect([timeIn('Europe/Berlin'), timeIn('Asia/Tokyo'), timeIn('America/New_York')]).toEqual([
    '13:00',
    '21:00',
    '07:00',
  ]);
});
