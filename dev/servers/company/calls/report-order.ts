import type { Company } from '../company.ts';
import type { Person } from '../people.ts';

// A call to a softphone is told twice: by SIP and by call events. The company says which comes first.

/** The events that wait, in their order. */
const held = new WeakMap<Person, (() => void)[]>();

/** From now on the person's call events wait, if the softphone is to hear first. */
export function holdReports(company: Company, person: Person): void {
  if (company.firstReport === 'softphone' && !held.has(person)) held.set(person, []);
}

/** The softphone has been called, or won't be. */
export function releaseReports(company: Company, person: Person): void {
  const release = () => {
    const waiting = held.get(person) ?? [];
    held.delete(person);
    for (const deliver of waiting) deliver();
  };
  if (held.has(person)) setTimeout(release, gapOf(company)).unref();
}

export function inTurn(person: Person, deliver: () => void): void {
  const waiting = held.get(person);
  if (waiting) waiting.push(deliver);
  else deliver();
}

/** In ms: how long the softphone's INVITE waits behind the events. */
export const inviteDelay = (company: Company) => (company.firstReport === 'server' ? gapOf(company) : 0);

const gapOf = ({ reportGap }: Company) => Math.min(Number(reportGap) || 0, 2000);
