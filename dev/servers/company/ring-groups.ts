import { accountOf } from './account.ts';
import type { Company } from './company.ts';
import type { Person } from './people.ts';

interface Membership {
  isPresent: boolean;
  /** The member's own choice. Newer releases remember it while the member has left all groups. */
  isPresentTemp: boolean;
}

/** A ring group rings everybody who is present at once, a hunt group one after another. */
export interface RingGroup {
  number: string;
  name: string;
  type: 'RING_GROUP' | 'HUNT_GROUP';
  members: Map<Person, Membership>;
}

export const present = (): Membership => ({ isPresent: true, isPresentTemp: true });

export function makeRingGroups(people: Person[]): RingGroup[] {
  const members = (...logins: string[]) =>
    new Map(people.filter(({ login }) => logins.includes(login)).map((person) => [person, present()]));
  return [
    { number: '2900', name: 'Front line', type: 'RING_GROUP', members: members('ann', 'lena') },
    { number: '2901', name: 'Sales', type: 'RING_GROUP', members: members('ann', 'bob') },
    { number: '2902', name: 'Support', type: 'HUNT_GROUP', members: members('ann', 'farid', 'jonas') },
  ];
}

export function groupsOf(company: Company, person: Person): RingGroup[] {
  return company.ringGroups.filter(({ members }) => members.has(person));
}

export function presentIn(company: Company, { members }: RingGroup): Person[] {
  return [...members]
    .filter(([person, { isPresent }]) => isPresent && accountOf(company, person).inRingGroups)
    .map(([person]) => person);
}
