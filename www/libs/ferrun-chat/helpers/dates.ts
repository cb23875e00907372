import { t } from '../services/texts.ts';
import { dayLine, formatDate, hasHourCycle, isSameDay } from './date-formats.ts';

type DateValue = string | number | Date | null | undefined;

function dateOf(value: DateValue): Date | undefined {
  const date = new Date(value || NaN);
  return Number.isNaN(date.getTime()) ? undefined : date;
}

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
  const time = hasHourCycle() ? 'time' : 'twelveHours';
  return date ? formatDate(date, isSameDay(date, now) ? time : 'short', locale) : '';
}

export function chatDate(value: DateValue, locale = 'en', now = new Date()): string {
  const date = dateOf(value);
  const words = { today: t('wz_chat.today'), yesterday: t('wz_chat.yesterday') };
  return date ? dayLine(date, words, locale, now) : '';
}
