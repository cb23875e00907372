import type { Company } from '../company.ts';
import type { Person } from '../people.ts';

// A call to a softphone is reported twice: by SIP and by call events. The company's settings decide which comes
// first.

/** The events that are held back, in order. */
const held = new WeakMap<Person, (() => void)[]>();

/** Holds back the person's call events, if the softphone is to be told first. */
export function holdReports(company: Company, person: Person): void {
  if (company.firstReport === 'softphone' && !held.has(person)) held.set(person, []);
}

/** Call this when the softphone has been called, or won't be: the events are then sent. */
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

/** How long to wait with the softphone's INVITE, so that the events come first, in ms. */
export const inviteDelay = (company: Company) => (company.firstReport === 'server' ? gapOf(company) : 0);

const gapOf = ({ reportGap }: Company) => Math.min(Number(reportGap) || 0, 2000);
