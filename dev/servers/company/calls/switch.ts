import { callerOf, forwardOf, routeOf, type Route } from './routing.ts';
import { findDesk, type Company } from '../company.ts';
import type { Person } from '../people.ts';
import { isDnd, statusOf } from '../presence.ts';
import { fieldsOf } from './events.ts';
import { useFeatureCode } from './feature-codes.ts';
import { move, type MoveName } from './moves.ts';
import { applyDialRules, isOutsideNumber, voicemailNumber } from './numbers.ts';
import { deskOf, isReal, type Phone } from './phone.ts';
import { isConnected, legsOf, otherLegs, otherParties, partnerOf } from './records.ts';
import type { Call, Identity, Leg, Party } from './records.ts';
import { presentIn, type RingGroup } from '../ring-groups.ts';

/** The most calls of one person at a time: an agent may have many waiting. */
const MOST_CALLS = 20;

/** How long a call rings before it is forwarded, in ms. */
const NO_ANSWER = 20_000;
/** How long a hunt group rings each member, in ms. */
const HUNTING = 10_000;

interface Dialling {
  /** The leg that was put on hold for this call. */
  source?: Leg;
  group?: Call['group'];
  /** Whether the caller's own phone rings first. */
  callsBack?: boolean;
}

/** Has one of a person's phones call a number. Gives the caller's leg, which may already have failed. */
export function dial(
  company: Company,
  person: Person,
  number: string,
  phone = deskOf(person),
  how?: Dialling,
): Leg {
  return callFrom(company, callerOf(company, person), phone, number, how);
}

/** Makes a call from outside the company. */
export function callIn(company: Company, caller: Identity, number: string, how?: Dialling): Leg {
  return callFrom(company, caller, { number: caller.number }, number, how);
}

function callFrom(company: Company, caller: Identity, phone: Phone, number: string, how: Dialling = {}): Leg {
  const call: Call = { id: String(++company.callClock), parties: [], started: new Date(), group: how.group };
  company.calls.set(call.id, call);
  const dialled = applyDialRules(number);
  const party = addParty(call, caller, identityOf(company, dialled));
  party.dialled = dialled;
  const leg = addLeg(company, party, phone);
  const { source } = how;
  if (source) {
    source.consultation = leg.consultation = { source, consulting: leg };
    move(company, source, 'hold', 'ConsHoldInvoked');
  }
  // An outside phone can't be made to dial. It is called first, and the call goes on when it is answered.
  if ((phone.remote || how.callsBack) && !source) {
    move(company, leg, 'ring');
  } else {
    move(company, leg, 'dial', source && 'ConsCallInvoked');
    if (!useFeatureCode(company, leg)) putThrough(company, leg, party.peer);
  }
  return leg;
}

/** Rings the members who are present and free. Each is a party of the call until one of them has answered. */
function ringGroup(company: Company, caller: Leg, group: RingGroup): void {
  const { call } = caller.party;
  const isFree = (person: Person) => !refusalOf(company, caller.party, { number: person.extension, person });
  const members = presentIn(company, group).filter(
    (person) => isFree(person) && phonesFor(company, person).length,
  );
  if (!members.length) return move(company, caller, 'fail', 'DestinationUnavailable');
  Object.assign(call, { group, unrung: members });
  move(company, caller, isConnected(caller) ? 'update' : 'deliver', caller.consultation && 'ConsCallInvoked');
  do ringNextMember(company, caller.party);
  while (group.type === 'RING_GROUP' && call.unrung?.length);
}

/** The person's phones for a group's call, which never goes to a mailbox. */
function phonesFor(company: Company, person: Person): Phone[] {
  const route = routeOf(company, person);
  return route === 'mailbox' ? [] : route;
}

function ringNextMember(company: Company, { call, number, person, withheld }: Party): void {
  const member = call.unrung!.shift()!;
  const party = addParty(call, { number: member.extension, person: member }, { number, person, withheld });
  for (const phone of phonesFor(company, member))
    if (!party.answered)
      move(
        company,
        addLeg(company, party, phone),
        'ring',
        company.callCentre ? 'ACDCallReceived' : undefined,
      );
  const passOn = () => call.unrung?.length && party.legs[0] && hangUp(company, party.legs[0]);
  if (call.unrung?.length) setTimeout(passOn, company.noAnswerAfter ?? HUNTING).unref();
}

/**
 * Ends a party's part in a group's call that nobody has answered: a member has declined, or the caller has given
 * up.
 */
function leaveGroupCall(company: Company, party: Party, cause?: string): void {
  const { call } = party;
  const caller = call.parties[0]!;
  takeOut(company, party, 'clear', cause);
  if (party !== caller && call.parties.length > 1) return;
  if (party !== caller && call.unrung?.length) return ringNextMember(company, caller);
  call.unrung = undefined;
  for (const other of call.parties) takeOut(company, other, 'clear', cause);
}

function identityOf(company: Company, number: string): Identity {
  const person = findDesk(company, number);
  return { number: person?.extension ?? number, person };
}

function addParty(call: Call, { number, person, withheld }: Identity, peer: Identity): Party {
  const party: Party = { number, person, withheld, call, legs: [], peer, since: new Date(), digits: '' };
  call.parties.push(party);
  return party;
}

function addLeg(company: Company, party: Party, phone: Phone): Leg {
  const leg: Leg = { session: `${party.call.id}_${++company.callClock}`, party, phone, state: 'dialled' };
  party.legs.push(leg);
  return leg;
}

/** Rings the called person, or tells the caller why that isn't possible. */
function putThrough(company: Company, caller: Leg, called: Identity, mailboxOf?: Person): void {
  const group = !called.person && company.ringGroups.find(({ number }) => number === called.number);
  if (group) return ringGroup(company, caller, group);
  const cause = caller.consultation && 'ConsCallInvoked';
  const refusal = refusalOf(company, caller.party, called);
  const route = called.person && routeFor(company, called.person, caller.party, refusal);
  if (route === 'mailbox') return putThrough(company, caller, { number: voicemailNumber }, called.person);
  if (called.person ? !route : refusal)
    return move(company, caller, 'fail', refusal ?? 'DestinationUnavailable');
  const { number, person, withheld } = caller.party;
  const party = addParty(caller.party.call, called, { number, person, withheld });
  party.mailboxOf = mailboxOf;
  const machine = company.machines.get(called.number);
  const phones = route ?? [machine ?? { number: called.number }];
  move(company, caller, isConnected(caller) ? 'update' : 'deliver', cause);
  // One of the phones may answer at once.
  for (const phone of phones) if (!party.answered) move(company, addLeg(company, party, phone), 'ring');
  if (called.number === voicemailNumber) answer(company, party.legs[0]!);
  if (called.person && !refusal) forwardUnanswered(company, party, called.person, caller.party);
}

/** Where the call goes; undefined if no phone can ring. */
function routeFor(company: Company, person: Person, caller: Identity, refusal?: string): Route | undefined {
  if (refusal)
    return refusal === 'DestinationBusy' && person !== caller.person
      ? forwardOf(company, person, 'Busy', caller)
      : undefined;
  const route = routeOf(company, person);
  return route.length ? route : forwardOf(company, person, 'NoAns', caller);
}

/** Forwards a call that isn't answered. That happens only once: at the next place it rings on. */
function forwardUnanswered(company: Company, party: Party, person: Person, caller: Identity): void {
  const route = forwardOf(company, person, 'NoAns', caller);
  const forward = () => {
    const ringing = party.answered ? [] : [...party.legs];
    if (!route || !ringing[0]) return;
    if (route === 'mailbox') return deflect(company, ringing[0]);
    for (const phone of route) move(company, addLeg(company, party, phone), 'ring');
    for (const leg of ringing) move(company, leg, 'divert');
  };
  if (route) setTimeout(forward, company.noAnswerAfter ?? NO_ANSWER).unref();
}

function refusalOf(company: Company, caller: Identity, { person, number }: Identity): string | undefined {
  if (!person) {
    const exists = number === voicemailNumber || company.machines.has(number) || isOutsideNumber(number);
    return exists ? undefined : 'NoSuchNumber';
  }
  if (isDnd(statusOf(company, person))) return 'DestinationDoNotDisturb';
  if (person.now.phone === 'offline') return 'DestinationUnavailable';
  const isFree = person.now.phone === 'idle' || mayKnock(company, person);
  return isFree && person !== caller.person ? undefined : 'DestinationBusy';
}

/**
 * Whether the person can get another call. Only a client can show it. One call may ring at a time, or two if a
 * softphone is registered.
 */
function mayKnock(company: Company, person: Person): boolean {
  const legs = legsOf(company, person);
  if (!isReal(company, person) || !legs.length || legs.length >= MOST_CALLS) return false;
  const waiting = new Set(legs.filter((leg) => !isConnected(leg)).map(({ party }) => party));
  const isSecondRing = waiting.size === 1 && [...waiting].every(({ dialled }) => dialled === undefined);
  return !waiting.size || (isSecondRing && Boolean(company.phones.get(person)?.size));
}

/** Answers a ringing leg. The party's other phones stop ringing or, if one has the call, pass it on. */
export function answer(company: Company, leg: Leg): void {
  if (leg.state !== 'ringing') return;
  const { party } = leg;
  if (party.dialled !== undefined && !party.answered) return putThrough(company, leg, party.peer);
  const rivals = party.call.unrung ? otherParties(party).slice(1) : [];
  party.call.unrung = undefined;
  for (const rival of rivals) takeOut(company, rival, 'clear');
  const others = party.legs.filter((other) => other !== leg);
  move(company, leg, 'connect');
  for (const other of others) {
    if (isConnected(other)) move(company, other, 'transfer', 'HandoffPush');
    else move(company, other, 'answeredElsewhere');
  }
  for (const other of otherLegs(leg)) {
    if (other.state === 'calling') move(company, other, 'connect', other.consultation && 'ConsCallInvoked');
    else other.phone.othersChanged?.(other);
  }
}

/** Rings another phone of the party. The call moves there when that is answered, which a desk phone does by itself. */
export function handOff(company: Company, leg: Leg, phone: Phone): void {
  const next = addLeg(company, leg.party, phone);
  move(company, next, 'ring');
  if (!phone.ring && !phone.remote) answer(company, next);
}

export function hold(company: Company, leg: Leg): void {
  if (leg.state === 'talking') move(company, leg, 'hold');
}

export function retrieve(company: Company, leg: Leg): void {
  if (leg.state === 'held') move(company, leg, 'retrieve');
}

/** Sends the keys to the other parties. */
export function sendDigits(leg: Leg, digits: string): void {
  for (const party of otherParties(leg.party)) party.digits += digits;
  for (const other of otherLegs(leg)) other.phone.digits?.(other, digits);
}

/** Diverts a ringing call to a number or, without one, to the mailbox. */
export function deflect(company: Company, leg: Leg, number?: string): void {
  const [caller] = otherLegs(leg);
  if (!caller || leg.party.call.unrung) return hangUp(company, leg);
  takeOut(company, leg.party, 'divert');
  const target = identityOf(company, applyDialRules(number ?? voicemailNumber));
  putThrough(company, caller, target, number ? undefined : leg.party.person);
}

/** Ends a party's part in the call. If only one party is left, that one is hung up on too; a conference goes on. */
export function hangUp(company: Company, leg: Leg, cause?: string): void {
  if (leg.state === 'ended') return;
  const { party } = leg;
  // The party stays if this leg only rings beside another one: for a call that is being moved here, or because it
  // can't be reached.
  const isOutOfReach = cause === 'DestinationUnavailable' && party.legs.length > 1;
  if (leg.state === 'ringing' && (party.answered || isOutOfReach)) return move(company, leg, 'clear', cause);
  if (party.call.unrung) return leaveGroupCall(company, party, cause);
  const staying = otherParties(party);
  takeOut(company, party, 'clear', cause);
  if (staying.length === 1) return takeOut(company, staying[0]!, 'clear', cause);
  const dropped = party.withheld
    ? { DI2_DROPPED_DEVICE_DN: '****', DI2_DROPPED_DEVICE_NAME: 'Anonymous', DI2_DROPPED_DEVICE_PRIV_DN: '1' }
    : fieldsOf(company, 'DROPPED', party);
  for (const other of staying.flatMap(({ legs }) => legs)) move(company, other, 'drop', undefined, dropped);
}

/** Ends all legs of a party. If one of them belonged to a consultation, its other leg becomes an ordinary call. */
export function takeOut(company: Company, party: Party, how: MoveName, cause?: string): void {
  const { call } = party;
  for (const leg of party.legs) {
    const partner = endConsultation(leg);
    move(company, leg, how, cause);
    if (partner) move(company, partner, partner.state === 'held' ? 'hold' : 'update');
  }
  call.parties = otherParties(party);
  if (!call.parties.length) company.calls.delete(call.id);
}

/** Ends the consultation of this leg, and gives its other leg. */
export function endConsultation(leg: Leg): Leg | undefined {
  const partner = partnerOf(leg);
  if (partner) partner.consultation = leg.consultation = undefined;
  return partner;
}
