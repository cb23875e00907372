import { Locale } from '../../core/locale.ts';
import { EVERY_DAY } from '../../presence/schedules.ts';

const WEEKDAYS = 0b011_1110;
const WEEKENDS = 0b100_0001;

/** Day 0 is Sunday. */
export const hasDay = (days: number, day: number): boolean => Boolean(days & (1 << day));

/** The word for these days, such as "Weekdays"; none where no one word covers them. */
export function wordFor(days: number): string | undefined {
  const { Everyday, Weekdays, Weekends } = Locale.S;
  return { [EVERY_DAY]: Everyday, [WEEKDAYS]: Weekdays, [WEEKENDS]: Weekends }[days];
}

export function daysText(days: number): string {
  return wordFor(days) ?? Locale.DaysFull.filter((_name, day) => hasDay(days, day)).join(', ');
}
