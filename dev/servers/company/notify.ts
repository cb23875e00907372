import type { Company } from './company.ts';
import type { Person } from './people.ts';
import { send } from './sessions.ts';

/** Commands about channels and meets. Each is sent again a moment later, when the user may have handled the first. */
const TOLD_TWICE = [2019, 2020, 2021, 2022, 2023, 2031, 2040, 2041];
const AGAIN = 1500;

/** Tells every client of a person that something changed; the command says what. */
export function notify(company: Company, person: Person, command: number, message?: object): void {
  const told = [...company.sessions].filter(
    (session) => session.person === person && session.services.has('notif'),
  );
  const tell = () => {
    for (const session of told) {
      if (company.sessions.has(session)) send(session, { source: 'notif', command, message });
    }
  };
  tell();
  if (TOLD_TWICE.includes(command)) setTimeout(tell, AGAIN).unref();
}
