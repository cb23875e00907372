import { accountOf, callEntry } from '../account.ts';
import { findByNumber, type Company } from '../company.ts';
import { listLater } from '../late.ts';
import type { Person } from '../people.ts';
import { change } from '../presence.ts';
import { report, type Fields } from './events.ts';
import { legsOf, otherLegs, type Leg, type LegState, type Party } from './records.ts';
import { tellPickupGroup } from './pickup-group.ts';
import { holdReports } from './report-order.ts';
import { leaveMessage } from '../mailbox.ts';

interface Move {
  /** The leg's next state; unchanged if missing. */
  state?: LegState;
  event: string;
  cause?: string;
}

/** The changes of a leg, with the event that reports each one to its owner's clients. */
const moves = {
  dial: { state: 'dialled', event: 'CallOriginatedEvent', cause: 'NewCallInvoked' },
  deliver: { state: 'calling', event: 'CallDeliveredEvent' },
  ring: { state: 'ringing', event: 'CallReceivedEvent', cause: 'NewCallInvoked' },
  connect: { state: 'talking', event: 'CallEstablishedEvent' },
  hold: { state: 'held', event: 'CallHeldEvent', cause: 'HardHoldInvoked' },
  retrieve: { state: 'talking', event: 'CallRetrievedEvent', cause: 'RetrieveInvoked' },
  join: { state: 'talking', event: 'CallConferencedEvent', cause: 'ConferenceInvoked' },
  update: { event: 'RemotePartyUpdateEvent' },
  drop: { event: 'DeviceDroppedEvent', cause: 'ConferenceMemberDropped' },
  fail: { state: 'failed', event: 'CallFailedEvent' },
  clear: { state: 'ended', event: 'CallClearedEvent' },
  divert: { state: 'ended', event: 'CallDivertedEvent' },
  transfer: { state: 'ended', event: 'CallTransferredEvent', cause: 'SupervisedTransfer' },
  answeredElsewhere: { state: 'ended', event: 'ExtensionInUseEvent', cause: 'ExtensionInUse' },
} satisfies Record<string, Move>;

export type MoveName = keyof typeof moves;

/** Changes a leg. All changes go through here, as they affect events, presence, the history and the phone. */
export function move(company: Company, leg: Leg, name: MoveName, cause?: string, more?: Fields): void {
  const { state = leg.state, event, cause: usual }: Move = moves[name];
  const { party } = leg;
  const before = leg.state;
  leg.state = state;
  if (state === 'failed') leg.cause ??= cause;
  if (state === 'talking') party.answered ??= new Date();
  if (state === 'ended') party.legs = party.legs.filter((other) => other !== leg);
  if (state === 'ringing' && before !== state && leg.phone.softphone) holdReports(company, party.person!);
  report(company, leg, event, { EVENT_CAUSE_TEXT: cause ?? usual, ...more });
  tellPickupGroup(company, party);
  if (party.person) showPhoneState(company, party.person);
  if (state === 'ended' && !party.legs.length) remember(company, party);
  tellPhones(leg, before, cause ?? usual);
}

function tellPhones(leg: Leg, before: LegState, cause?: string): void {
  const { phone, state } = leg;
  if (state === before) return phone.othersChanged?.(leg);
  if (state === 'ended') return phone.end?.(leg, cause);
  if (state === 'ringing') return phone.ring?.(leg);
  if (state === 'calling') return phone.ringBack?.(leg);
  if (state === 'failed') return phone.fail?.(leg, cause!);
  if (state === 'dialled') return;
  if (state === 'talking' && before !== 'held') return phone.connect?.(leg);
  phone.hold?.(leg, state === 'held');
  for (const other of otherLegs(leg)) other.phone.othersChanged?.(other);
}

function showPhoneState(company: Company, person: Person): void {
  const legs = legsOf(company, person);
  const phone = legs.some(({ state }) => state !== 'ringing')
    ? 'in a call'
    : legs.length
      ? 'ringing'
      : 'idle';
  if (phone !== person.now.phone) change(company, person, { phone });
}

/** Adds the call to the history of somebody who has left it. A mailbox stores what it has heard. */
function remember(company: Company, party: Party): void {
  const { person, peer, dialled, since, answered, call, mailboxOf } = party;
  const seconds = answered ? Math.round((Date.now() - answered.getTime()) / 1000) : 0;
  const number = peer.withheld ? '****' : peer.number;
  if (mailboxOf) leaveMessage(company, mailboxOf, { callerID: number, seconds: Math.max(1, seconds) });
  if (!person) return;
  const type = dialled !== undefined ? 'OUTGOING' : answered ? 'INCOMING' : 'MISSED';
  const named = peer.withheld ? undefined : (peer.person ?? findByNumber(company, number));
  const id = `${call.id}.${++company.callClock}`;
  const entry = callEntry(id, type, person, named, number, since, seconds, true);
  accountOf(company, person).calls.unshift(listLater(entry));
}
