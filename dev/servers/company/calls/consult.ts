import type { Company } from '../company.ts';
import { globalIdOf, partiesOf } from './events.ts';
import { move } from './moves.ts';
import { isConnected, otherLegs, otherParties, partnerOf, type Call, type Leg } from './records.ts';
import { dial, endConsultation, hangUp, retrieve, takeOut } from './switch.ts';

/** Puts a leg on hold and calls somebody else from the same phone. Gives the new leg. */
export function consult(company: Company, source: Leg, number: string): Leg {
  return dial(company, source.party.person!, number, source.phone, { source });
}

/** Ends one call of a consultation and goes back to the other. */
export function cancelConsultation(company: Company, leg: Leg): void {
  const partner = endConsultation(leg);
  hangUp(company, leg);
  if (partner) retrieve(company, partner);
}

/** Swaps the two calls of a consultation. A call that isn't answered yet can't be held, and ends. */
export function alternate(company: Company, leg: Leg): void {
  const partner = partnerOf(leg)!;
  const [waiting, current] = leg.state === 'held' ? [leg, partner] : [partner, leg];
  if (!isConnected(current)) return cancelConsultation(company, current);
  if (current.state === 'talking') move(company, current, 'hold', 'HardHold');
  move(company, waiting, 'retrieve', 'AlternateCallInvoked');
}

/**
 * Connects the other parties of a person's two calls and ends the person's legs. The second call may still be
 * ringing.
 */
export function transfer(company: Company, first: Leg, second: Leg): void {
  const staying = [...otherLegs(first), ...otherLegs(second)];
  for (const leg of [first, second]) endConsultation(leg);
  for (const { party } of [first, second]) takeOut(company, party, 'transfer');
  unite(company, second.party.call, first.party.call);
  if (first.party.call.parties.length > 2) announceConference(company, staying);
  else for (const leg of staying) move(company, leg, 'update');
}

/** Joins a person's two calls. The first leg ends, and the person goes on with the second. */
export function conference(company: Company, first: Leg, second: Leg): void {
  for (const leg of [first, second]) endConsultation(leg);
  const { call } = first.party;
  call.parties = otherParties(first.party);
  unite(company, call, second.party.call);
  const more = { PARTIES: partiesOf(company, second), PRIMARY_CALL_ID: globalIdOf(first) };
  move(company, second, 'join', undefined, more);
  move(company, first, 'clear', 'Conferenced');
  announceConference(company, otherLegs(second));
}

function unite(company: Company, from: Call, into: Call): void {
  for (const party of from.parties) party.call = into;
  into.parties.push(...from.parties.splice(0));
  company.calls.delete(from.id);
}

function announceConference(company: Company, legs: readonly Leg[]): void {
  for (const leg of legs.filter(isConnected)) {
    const wasHeld = leg.state === 'held';
    move(company, leg, 'join', undefined, { PARTIES: partiesOf(company, leg) });
    // After this event, a client shows that the two talk: so the hold is reported again.
    if (wasHeld) move(company, leg, 'hold');
  }
}

/** Transfers a call to a number without waiting for an answer. If the number can't be called, the call stays. */
export function blindTransfer(company: Company, leg: Leg, number: string): boolean {
  const next = dial(company, leg.party.person!, number, { number: leg.phone.number, silent: true });
  const isThrough = next.state !== 'failed';
  if (isThrough) transfer(company, leg, next);
  else hangUp(company, next);
  return isThrough;
}
