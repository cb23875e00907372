import type { Company } from '../company.ts';
import { move } from './moves.ts';
import { handOffCode } from './numbers.ts';
import { hasPickupGroups, pickupCode, ringingColleague } from './pickup-group.ts';
import { legsOf, otherLegs, type Leg, type Party } from './records.ts';
import { takeOut } from './switch.ts';

/** Carries out a feature code that a phone has dialled. Answers whether the number was one. */
export function useFeatureCode(company: Company, leg: Leg): boolean {
  const { person, dialled = '' } = leg.party;
  const behind = (code: string) => (dialled.startsWith(code) ? dialled.slice(code.length) : undefined);
  const [called, device] = [behind(pickupCode), behind(handOffCode)];
  if (!person) return false;
  if (called !== undefined && hasPickupGroups(company)) {
    const isNamed = company.callServer === 'KOLBREK_Q8820';
    pickUpFor(company, leg, ringingColleague(company, person, isNamed ? called : undefined));
  } else if (device !== undefined) {
    const isMeant = ({ state, phone }: Leg) =>
      state === 'talking' && phone.number !== leg.phone.number && (!device || phone.number === device);
    takeOver(company, leg, legsOf(company, person).find(isMeant));
  } else {
    return false;
  }
  return true;
}

/** Gives the call that rings for a colleague to the person who has dialled the code. */
function pickUpFor(company: Company, leg: Leg, colleague: Party | undefined): void {
  const { party } = leg;
  if (!colleague || colleague.peer.person === party.person) {
    return move(company, leg, 'fail', 'DestinationUnavailable');
  }
  company.calls.delete(party.call.id);
  Object.assign(party, { call: colleague.call, peer: colleague.peer, dialled: undefined });
  party.call.parties.push(party);
  takeOut(company, colleague, 'divert');
  move(company, leg, 'connect');
  for (const other of otherLegs(leg)) move(company, other, other.state === 'calling' ? 'connect' : 'update');
}

/** Moves the person's running call to the phone that has dialled the code. */
function takeOver(company: Company, leg: Leg, running: Leg | undefined): void {
  if (!running) return move(company, leg, 'fail', 'DestinationUnavailable');
  company.calls.delete(leg.party.call.id);
  leg.party = running.party;
  leg.party.legs.push(leg);
  move(company, leg, 'connect');
  move(company, running, 'transfer', 'HandoffPush');
}
