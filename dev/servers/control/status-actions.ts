import { accountOf } from '../company/account.ts';
import type { Company } from '../company/company.ts';
import { notify } from '../company/notify.ts';
import type { Person } from '../company/people.ts';
import { setCordless, setMultiplicity } from '../company/terminal.ts';

/** The actions for what statuses depend on. */
export const statusActions = (company: Company, personOf: (name: string) => Person) => ({
  /** Logs the cordless phone of the one-number service on or off. */
  setCordless: ({ person, on }: { person: string; on: boolean }) =>
    setCordless(company, personOf(person), on),
  setMultiplicity: ({ person, on }: { person: string; on: boolean }) =>
    setMultiplicity(company, personOf(person), on),

  /** Makes the calendar's reader forget all passwords, as after a restart. */
  restartCalendar(): void {
    for (const person of new Set([...company.sessions].map((session) => session.person))) {
      Object.assign(accountOf(company, person).calendar, { exchangePassword: '', credValid: false });
      notify(company, person, 2015);
    }
  },
});
