import { format2 } from '../../core/text/times.ts';

export interface TimeOfDay {
  /** 0 to 23. */
  hour: number;
  min: number;
}

/** What the wheels show. Only the 12-hour form has a half of the day. */
export type WheelItems = [hour: string, minute: string, half?: string];

const STEP = 5;
const MINUTES_A_DAY = 24 * 60;

const numbers = (count: number): number[] => Array.from({ length: count }, (_, index) => index);

/** All the items of each wheel. */
export function wheelsFor(is12Hour: boolean): string[][] {
  const minutes = numbers(60 / STEP).map((index) => format2(index * STEP));
  if (!is12Hour) return [numbers(24).map(format2), minutes];
  return [numbers(12).map((index) => String(index + 1)), minutes, ['AM', 'PM']];
}

/** The nearest time of the same day that the wheels have. */
export function toItems({ hour, min }: TimeOfDay, is12Hour: boolean): WheelItems {
  const minutes = Math.min(Math.round((hour * 60 + min) / STEP) * STEP, MINUTES_A_DAY - STEP);
  const [hours, minute] = [Math.floor(minutes / 60), format2(minutes % 60)];
  return is12Hour ? [String(hours % 12 || 12), minute, hours < 12 ? 'AM' : 'PM'] : [format2(hours), minute];
}

export function fromItems([hour, minute, half]: WheelItems): TimeOfDay {
  const hours = half ? (Number(hour) % 12) + (half === 'PM' ? 12 : 0) : Number(hour);
  return { hour: hours, min: Number(minute) };
}
