import type { Company } from './company.ts';
import type { Person } from './people.ts';
import { send } from './sessions.ts';

/** Tells every client of a person that something changed; the command says what. */
export function notify(company: Company, person: Person, command: number, message: object = {}): void {
  for (const session of company.sessions) {
    if (session.person === person && session.services.has('notif')) {
      send(session, { source: 'notif', command, message });
    }
  }
}
