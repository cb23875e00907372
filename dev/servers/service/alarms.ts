import type { Alarm } from '../company/account.ts';
import type { Company } from '../company/company.ts';
import { statusOperations } from './operations/status.ts';

const MINUTE = 60_000;
const MINUTES_A_WEEK = 7 * 24 * 60;
const weekdays = ['Sun', 'Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat'];
const clocks = new Map<string, Intl.DateTimeFormat>();

/** Formats times of this zone. Throws if there is no such zone. */
function clockOf(timeZone: string): Intl.DateTimeFormat {
  const parts = { weekday: 'short', hour: 'numeric', minute: 'numeric', hourCycle: 'h23' } as const;
  if (!clocks.has(timeZone)) clocks.set(timeZone, new Intl.DateTimeFormat('en', { ...parts, timeZone }));
  return clocks.get(timeZone)!;
}

function isDue({ hour, min, daysToTrigger, timezone }: Alarm, time: number): boolean {
  const parts = Object.fromEntries(
    clockOf(timezone)
      .formatToParts(time)
      .map(({ type, value }) => [type, value]),
  );
  const isDay = daysToTrigger & (1 << weekdays.indexOf(parts.weekday!));
  return Boolean(isDay) && Number(parts.hour) === hour && Number(parts.minute) === min;
}

/** Runs the alarms of every minute that has begun since the last call, in order. */
export function runAlarms(company: Company): void {
  const { clock } = company;
  const now = Math.floor((Date.now() + clock.ahead) / MINUTE);
  const first = Math.max(clock.lastMinute, now - MINUTES_A_WEEK) + 1;
  clock.lastMinute = now;
  for (const [id, account] of company.accounts) {
    const person = company.people.get(id);
    const armed = account.alarms.filter(
      ({ activeFlag, statusId }) => activeFlag && account.statuses.some((status) => status.id === statusId),
    );
    if (!person || armed.length === 0) continue;
    for (let minute = first; minute <= now; minute++) {
      for (const { statusId } of armed.filter((alarm) => isDue(alarm, minute * MINUTE)))
        statusOperations.setCurrentStatusId!({ company, person, account, origin: '' }, { statusId });
    }
  }
}

/** Runs the alarms regularly. Returns the function that ends this. */
export function startAlarms(company: Company): () => void {
  const timer = setInterval(() => runAlarms(company), 1000).unref();
  return () => clearInterval(timer);
}
