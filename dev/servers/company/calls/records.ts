import type { Company } from '../company.ts';
import type { Person } from '../people.ts';
import type { Phone } from './phone.ts';

export interface Call {
  id: string;
  /** The caller is the first. More than two parties are a conference. */
  parties: Party[];
  started: Date;
  /** The ring group that was called. */
  group?: { number: string; name: string };
  /** The group's members who are still to be rung. Undefined once a member has answered. */
  unrung?: Person[];
  /** The meet to which the call was admitted, and the conference bridge's own leg. */
  bridged?: { meet: object; leg: Leg };
}

/** Somebody as the others in the call see them. */
export interface Identity {
  number: string;
  /** Undefined for a number outside the company. */
  person?: Person;
  /** Whether the number is hidden from the others. */
  withheld?: boolean;
}

/**
 * Somebody who takes part in a call. A transfer or a conference moves the whole party, with its legs, into
 * another call.
 */
export interface Party extends Identity {
  call: Call;
  /** While the phones ring, one leg for each; then only one. */
  legs: Leg[];
  /** The number that was dialled, after the rules. Undefined for people who were called. */
  dialled?: string;
  /** The person whom they have called, or who has called them. Their history names that one. */
  peer: Identity;
  since: Date;
  answered?: Date;
  /** The keys that the other parties have pressed. */
  digits: string;
  /** The owner, if this party is a mailbox. */
  mailboxOf?: Person;
}

export type LegState = 'dialled' | 'calling' | 'ringing' | 'talking' | 'held' | 'failed' | 'ended';

/** The part of one phone in a call. */
export interface Leg {
  /** The id by which clients name the leg: that of the call in which it began, "_" and a number. */
  session: string;
  party: Party;
  phone: Phone;
  state: LegState;
  /** Why the call has failed. */
  cause?: string;
  /** The two legs of somebody who consults: the one on hold, and the one to the consulted. */
  consultation?: { source: Leg; consulting: Leg };
}

export function otherParties(party: Party): Party[] {
  return party.call.parties.filter((other) => other !== party);
}

/** The legs of all other parties in the call. */
export function otherLegs(leg: Leg): Leg[] {
  return otherParties(leg.party).flatMap(({ legs }) => legs);
}

/** The other leg of the person's consultation. */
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
