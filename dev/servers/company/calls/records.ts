import type { Company } from '../company.ts';
import type { Person } from '../people.ts';
import type { Phone } from './phone.ts';

export interface Call {
  id: string;
  /** The caller first. More than two are a conference. */
  parties: Party[];
  started: Date;
  /** The ring group through which it came. */
  group?: { number: string; name: string };
  /** Until a member of that group answers: those whom it has yet to ring. */
  unrung?: Person[];
  /** The meet into which the conference bridge has let it, and the bridge's own leg. */
  bridged?: { meet: object; leg: Leg };
}

/** Who somebody is to the others in a call. */
export interface Identity {
  number: string;
  /** Nobody for a number outside. */
  person?: Person;
  /** The others don't learn the number. */
  withheld?: boolean;
}

/** Somebody in a call. A transfer or a conference takes them into another one, with their legs. */
export interface Party extends Identity {
  call: Call;
  /** One on each phone that rings; once they talk, one. */
  legs: Leg[];
  /** What they dialled, after the rules. Those who were called have dialled nothing. */
  dialled?: string;
  /** Whom they called, or who called them: that is what their history says. */
  peer: Identity;
  since: Date;
  answered?: Date;
  /** The keys that the others have pressed. */
  digits: string;
  /** It is the mailbox of this person. */
  mailboxOf?: Person;
}

export type LegState = 'dialled' | 'calling' | 'ringing' | 'talking' | 'held' | 'failed' | 'ended';

/** One phone's part in a call. */
export interface Leg {
  /** The id of the call in which it began, "_" and a number: clients name the leg by it. */
  session: string;
  party: Party;
  phone: Phone;
  state: LegState;
  /** Why it failed. */
  cause?: string;
  /** The two legs of one who consults: the one that was put aside, and the one to the consulted. */
  consultation?: { source: Leg; consulting: Leg };
}

export function otherParties(party: Party): Party[] {
  return party.call.parties.filter((other) => other !== party);
}

/** Everybody else's legs in the call. */
export function otherLegs(leg: Leg): Leg[] {
  return otherParties(leg.party).flatMap(({ legs }) => legs);
}

/** The other leg of the same person's consultation. */
export function partnerOf(leg: Leg): Leg | undefined {
  const { source, consulting } = leg.consultation ?? {};
  return leg === source ? consulting : source;
}

export function allLegs(company: Company): Leg[] {
  return [...company.calls.values()].flatMap(({ parties }) => parties.flatMap(({ legs }) => legs));
}

export function legsOf(company: Company, person: Person): Leg[] {
  return allLegs(company).filter(({ party }) => party.person === person);
}

export const isConnected = ({ state }: Leg) => state === 'talking' || state === 'held';
