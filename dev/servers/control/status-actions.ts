import { accountOf } from '../company/account.ts';
import type { Company } from '../company/company.ts';
import { notify } from '../company/notify.ts';
import type { Person } from '../company/people.ts';
import { setCordless, setMultiplicity } from '../company/terminal.ts';

/** What happens to that on which a person's statuses stand. */
export const statusActions = (company: Company, personOf: (name: string) => Person) => ({
  /** Under the one-number service: logs a second device on or off. */
  setCordless: ({ person, on }: { person: string; on: boolean }) =>
    setCordless(company, personOf(person), on),
  setMultiplicity: ({ person, on }: { person: string; on: boolean }) =>
    setMultiplicity(company, personOf(person), on),

  /** The calendar's reader forgets all passwords, as when it restarts. */
  restartCalendar(): void {
    for (const person of new Set([...company.sessions].map((session) => session.person))) {
      Object.assign(accountOf(company, person).calendar, { exchangePassword: '', credValid: false });
      notify(company, person, 2015);
    }
  },
});
