import type { Company } from '../company.ts';
import type { Person } from '../people.ts';
import { fieldsOf, tell, type Fields } from './events.ts';
import { allLegs, type Party } from './records.ts';

// Pickup groups: the members of a department can take each other's calls.

export const pickupCode = '*8';

export const hasPickupGroups = ({ callServer }: Company) =>
  callServer === 'KOLBREK_TQ_SEVEN' || callServer === 'KOLBREK_Q8820';

/** The ringing parties that were reported, each with the event's data. */
const announced = new WeakMap<Party, Fields>();

/**
 * Whether somebody is being called. Not if their own call is set up through this phone, or is moved to another of
 * their phones.
 */
function isCalled({ person, legs, dialled, answered }: Party): boolean {
  return (
    Boolean(person) && dialled === undefined && !answered && legs.some(({ state }) => state === 'ringing')
  );
}

const isColleague = ({ person }: Party, other: Person) =>
  person !== other && person?.department === other.department;

/** Tells the group when a member's phones begin or stop ringing. */
export function tellPickupGroup(company: Company, party: Party): void {
  const rings = isCalled(party);
  if (!hasPickupGroups(company) || rings === announced.has(party)) return;
  const call = announced.get(party) ?? {
    ...fieldsOf(company, 'CALLING', party.peer),
    ...fieldsOf(company, 'CALLED', party),
  };
  if (rings) announced.set(party, call);
  else announced.delete(party);
  const event: Fields = {
    EVENT__NAME: rings ? 'GroupCallPickupDelivered' : 'GroupCallPickupClear',
    ...call,
    ...(rings && {
      // Each kind of call server has its own word for it.
      displayOption: company.callServer === 'KOLBREK_Q8820' ? 'showAll' : '3',
      notificationVisibleTime: '15',
    }),
  };
  for (const member of new Set([...company.sessions].map(({ person }) => person))) {
    if (isColleague(party, member)) tell(company, member, { ...event, THIS_DEVICE_NUM: member.extension });
  }
}

/**
 * The colleague whose call the person can take: the one with this number or, without a number, the one who has
 * been rung longest.
 */
export function ringingColleague(company: Company, person: Person, number?: string): Party | undefined {
  const parties = allLegs(company).map(({ party }) => party);
  return parties.find(
    (party) =>
      isCalled(party) && isColleague(party, person) && (number === undefined || party.number === number),
  );
}
