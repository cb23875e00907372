import { get as getSetting } from '../core/settings/lookup.ts';
import { kivo } from '../core/kivo.ts';
import { Locale, type TextKey } from '../core/locale.ts';
import { format, reportException } from '../core/namespace.ts';
import { startOfDay } from '../core/text/times.ts';

/** The texts for each kind of calendar entry: for a time today or earlier, and for a later one. */
const CALENDAR_TEXTS: readonly { today: TextKey; later: TextKey }[] = [
  { today: 'calAdvNoApptToday', later: 'calAdvNoApptToday' },
  { today: 'calAdvNextAppt', later: 'calAdvNoApptToday' },
  { today: 'calAdvApptUntil', later: 'calAdvApptAllDay' },
  { today: 'calAdvTentUntil', later: 'calAdvTentToday' },
  { today: 'calAdvOutUntil', later: 'calAdvOutToday' },
];

/** The text for a calendar code: a kind digit, a blank, and a time in milliseconds. */
export function createCalCode(code: string): string {
  try {
    const [kind, time] = code.split(' ');
    const texts = CALENDAR_TEXTS[Number(kind)];
    if (!texts) return '';
    const today = Number(time) < startOfDay(1).getTime();
    return format(Locale.S[today ? texts.today : texts.later], convertTimeStamp(Number(time)));
  } catch (error) {
    reportException(error);
    kivo.log('DBG@@ an exception occurred creating cal code.');
    return '';
  }
}

/** The kind of a calendar code; 0 when it has none. */
export function createCalCodeRaw(code: string): number {
  try {
    const kind = Number(code.split(' ')[0]);
    return kind in CALENDAR_TEXTS ? kind : 0;
  } catch {
    kivo.log('DBG@@ an exception occurred creating cal code raw.');
    return 0;
  }
}

/** The time of day in the user's format, short enough for an advisory: "3:05PM" or "15:05". */
export function convertTimeStamp(milliseconds: number): string {
  const time = new Date(milliseconds);
  const hours = time.getHours();
  const minutes = String(time.getMinutes()).padStart(2, '0');
  if (getSetting('general.time_format') !== '12h') return `${hours}:${minutes}`;
  return `${hours % 12 || 12}:${minutes}${hours < 12 ? 'AM' : 'PM'}`;
}
