import { kivo } from '../kivo.ts';
import { get as getSetting } from '../settings/lookup.ts';
import { Locale } from '../locale.ts';

/** The number with at least two digits. */
export function format2(value: number): string {
  return String(value).padStart(2, '0');
}

/** A duration such as 0:59, 59:59 or 1:00:00. */
export function durationString(seconds: number): string {
  const total = Math.round(seconds);
  const minutes = Math.floor(total / 60);
  const rest = format2(total % 60);
  if (minutes < 60) return `${minutes}:${rest}`;
  return `${Math.floor(minutes / 60)}:${format2(minutes % 60)}:${rest}`;
}

export function areSameDay(a: Date, b: Date): boolean {
  return a.toDateString() === b.toDateString();
}

/** The local midnight this many calendar days after today's. Days with a clock change don't have 24 hours. */
export function startOfDay(daysFromToday = 0): Date {
  const now = new Date();
  return new Date(now.getFullYear(), now.getMonth(), now.getDate() + daysFromToday);
}

/** A date as "Today", "Yesterday", "7 Mar" or, in another year, "7 Mar, 2019". */
export function dateString(date: Date): string {
  if (areSameDay(date, startOfDay())) return Locale.S.Today;
  if (areSameDay(date, startOfDay(-1))) return Locale.S.Yesterday;
  const year = date.getFullYear();
  const isThisYear = year === new Date().getFullYear();
  if (kivo.appLang?.startsWith('zh'))
    return `${isThisYear ? '' : `${year}年`}${date.getMonth() + 1}月${date.getDate()}日`;
  const day = `${date.getDate()} ${Locale.MonthsShort[date.getMonth()]}`;
  return isThisYear ? day : `${day}, ${year}`;
}

/** The time of a date, or of a number of minutes after midnight, in the user's format: 09:05 or 9:05 AM. */
export function timeString(time: Date | number): string {
  const minutesOfDay = typeof time === 'number' ? time : time.getHours() * 60 + time.getMinutes();
  const hour = Math.floor(minutesOfDay / 60);
  const minutes = format2(Math.floor(minutesOfDay % 60));
  if (getSetting('general.time_format') === '24h') return `${format2(hour)}:${minutes}`;
  return `${hour % 12 || 12}:${minutes} ${hour < 12 ? Locale.S.AM : Locale.S.PM}`;
}
