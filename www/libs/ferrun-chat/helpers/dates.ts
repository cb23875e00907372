import { t } from '../services/texts.ts';

type DateValue = string | number | Date | null | undefined;

const styles = {
  time: { timeStyle: 'short' },
  twelveHours: { hour: 'numeric', minute: '2-digit', hour12: true },
  monthAndDay: { month: '2-digit', day: '2-digit' },
  short: { dateStyle: 'short' },
  medium: { dateStyle: 'medium' },
  long: { dateStyle: 'long' },
  full: { dateStyle: 'full' },
} satisfies Record<string, Intl.DateTimeFormatOptions>;

/**
 * A cache, as creating a format is slow. A format keeps its time zone, but the device's may change: so all formats are
 * in UTC, and dates are shifted to local time.
 */
const formats = new Map<string, Intl.DateTimeFormat>();

export type HourCycle = 'h12' | 'h23';

let hourCycle: HourCycle | undefined;

/** Sets the clock of all times, so that they read like the host's own. Without one, the locale decides. */
export function setHourCycle(cycle: HourCycle | undefined): void {
  hourCycle = cycle;
}

export function formatDate(date: Date, style: keyof typeof styles, locale = 'en'): string {
  const key = `${locale} ${style} ${hourCycle}`;
  if (!formats.has(key)) {
    formats.set(
      key,
      new Intl.DateTimeFormat(usable(locale), { ...styles[style], hourCycle, timeZone: 'UTC' }),
    );
  }
  return formats.get(key)!.format(date.getTime() - date.getTimezoneOffset() * 60_000);
}

/** A locale that the browser knows. Hosts also write "zh.tw". */
function usable(locale: string): string {
  try {
    return Intl.DateTimeFormat.supportedLocalesOf(locale.split('.')[0]!)[0] ?? 'en';
  } catch {
    return 'en';
  }
}

function dateOf(value: DateValue): Date | undefined {
  const date = new Date(value || NaN);
  return Number.isNaN(date.getTime()) ? undefined : date;
}

const isSameDay = (a: Date, b: Date) => a.toDateString() === b.toDateString();

export function shortTime(value: DateValue, locale = 'en'): string {
  const date = dateOf(value);
  return date ? formatDate(date, 'time', locale) : '';
}

export function unreadMessageDate(value: DateValue, locale = 'en', now = new Date()): string {
  const date = dateOf(value);
  if (!date) return '';
  const time = formatDate(date, 'time', locale);
  return isSameDay(date, now) ? time : `${formatDate(date, 'medium', locale)}, ${time}`;
}

export function attachmentDate(value: DateValue, locale = 'en', now = new Date()): string {
  const date = dateOf(value);
  const time = hourCycle ? 'time' : 'twelveHours';
  return date ? formatDate(date, isSameDay(date, now) ? time : 'short', locale) : '';
}

/** A date in words. The nearer it is, the more they say. */
export function chatDate(value: DateValue, locale = 'en', now = new Date()): string {
  const date = dateOf(value);
  if (!date) return '';
  const [year, month, day] = [now.getFullYear(), now.getMonth(), now.getDate()];
  const withTime = (style: 'long' | 'full') =>
    `${formatDate(date, style, locale)}, ${formatDate(date, 'time', locale)}`;
  if (isSameDay(date, now)) return `${t('wz_chat.today')} • ${withTime('long')}`;
  if (isSameDay(date, new Date(year, month, day - 1)))
    return `${t('wz_chat.yesterday')} • ${withTime('long')}`;
  if (date < new Date(year - 1, month + 1, 1)) return formatDate(date, 'long', locale);
  return withTime(date < new Date(year, month, day - 6) ? 'long' : 'full');
}
