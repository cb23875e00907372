/*
 * Runs calls between two phones as a small state machine. Dialling, answering, hanging up and the
 * features that clients ask for all change a leg through one function, which sets the state, sends
 * the matching event to the owner's subscribed sessions and brings the owner's phone presence up
 * to date. That presence is worked out from the legs in the company's map of calls, so a call has
 * to be in the map before its first change. A call that ends goes into the history of the people
 * on it.
 */
import { accountOf, callEntry } from './account.ts';
import { findByNumber, findDesk, type Company } from './company.ts';
import type { Person } from './people.ts';
import { change, isDnd, statusOf } from './presence.ts';
import { send } from './sessions.ts';

/** One phone's part in a call. */
export interface Leg {
  /** The call's id, "_" and the leg's number: clients name the leg by it. */
  session: string;
  /** The phone's number. */
  device: string;
  /** Whose phone it is; nobody's for a number outside. */
  person?: Person;
  /**
   * A new leg also begins as 'ended', until its first move.
   */
  state: 'dialled' | 'calling' | 'ringing' | 'talking' | 'held' | 'failed' | 'ended';
}

export interface Call {
  id: string;
  dialled: string;
  from: Leg;
  to: Leg;
  started: Date;
  answered?: Date;
}

/** What a client may do with a leg next, as bits of an event's mask. */
const may = { answer: 2, redirect: 8, consult: 2048, clear: 262_144, hold: 2_097_152, retrieve: 4_194_304 };

interface Move {
  state: Leg['state'];
  event: string;
  /**
   * Sent unless the move is given a cause of its own, as a refusal is.
   */
  cause?: string;
  /**
   * The sum of the bits in `may`: for `connect`, 262144 + 2097152 + 2048 = 2361344.
   */
  allowed: number;
}

/** Each change of a leg and the event by which its owner's clients hear of it. */
const moves = {
  dial: {
    state: 'dialled',
    event: 'CallOriginatedEvent',
    cause: 'NewCallInvoked',
    allowed: may.clear,
  },
  deliver: { state: 'calling', event: 'CallDeliveredEvent', allowed: may.clear },
  ring: { state: 'ringing', event: 'CallReceivedEvent', allowed: may.answer | may.redirect },
  connect: {
    state: 'talking',
    event: 'CallEstablishedEvent',
    allowed: may.clear | may.hold | may.consult,
  },
  hold: {
    state: 'held',
    event: 'CallHeldEvent',
    cause: 'HardHoldInvoked',
    allowed: may.retrieve | may.clear,
  },
  retrieve: {
    state: 'talking',
    event: 'CallRetrievedEvent',
    cause: 'RetrieveInvoked',
    allowed: may.clear | may.hold | may.consult,
  },
  fail: { state: 'failed', event: 'CallFailedEvent', allowed: may.clear },
  clear: { state: 'ended', event: 'CallClearedEvent', allowed: 0 },
} satisfies Record<string, Move>;

/** Lets a person's desk phone call a number. */
export function dial(company: Company, person: Person, number: string): Call {
  // Ids and event times share one counter. If it stands at 41, the call becomes 42 with the legs
  // 42_1 and 42_2, and its first event has the time 43.
  const id = String(++company.callClock);
  const called = findDesk(company, number);
  const call: Call = {
    id,
    dialled: number,
    from: { session: `${id}_1`, device: person.extension, person, state: 'ended' },
    to: { session: `${id}_2`, device: called?.extension ?? number, person: called, state: 'ended' },
    started: new Date(),
  };
  // Must come before the first move, or the caller's phone would still count as idle.
  company.calls.set(id, call);
  move(company, call, call.from, 'dial');
  // Asked before the other phone rings, as its own ringing would make it busy.
  const refusal = refusalOf(company, call);
  if (refusal) {
    // The failed call stays in the map and keeps the caller 'in a call' until somebody hangs up.
    move(company, call, call.from, 'fail', refusal);
  } else {
    move(company, call, call.from, 'deliver');
    move(company, call, call.to, 'ring');
  }
  return call;
}

function refusalOf(company: Company, { from, to, dialled }: Call): string | undefined {
  // A number outside needs five or more digits, spaces, brackets or hyphens after an optional
  // plus: '112' is refused, '46 31' passes.
  if (!to.person) return /^\+?[\d\s()-]{5,}$/.test(dialled) ? undefined : 'NoSuchNumber';
  if (isDnd(statusOf(company, to.person))) return 'DestinationDoNotDisturb';
  if (to.person.now.phone === 'offline') return 'DestinationUnavailable';
  return to.person === from.person || to.person.now.phone !== 'idle' ? 'DestinationBusy' : undefined;
}

export function answer(company: Company, call: Call): void {
  // A second answer changes nothing, so the time of the first one stands.
  if (call.to.state !== 'ringing') return;
  call.answered = new Date();
  move(company, call, call.to, 'connect');
  move(company, call, call.from, 'connect');
}

/** One side hangs up; that ends the call for both. */
export function hangUp(company: Company, call: Call): void {
  // After a refusal the called leg is still 'ended', so its owner gets no event here.
  for (const leg of [call.from, call.to]) if (leg.state !== 'ended') move(company, call, leg, 'clear');
  company.calls.delete(call.id);
  remember(company, call);
}

/** What a client can ask for, by the names that it uses. */
export const features: Record<string, (company: Company, call: Call, leg: Leg) => boolean> = {
  // Gives false, and does nothing, if the leg is in the wrong state for the request.
  Answer: (company, call, leg) => leg.state === 'ringing' && (answer(company, call), true),
  Clear: (company, call) => (hangUp(company, call), true),
  // Only this leg is held; the other one stays 'talking'.
  Hold: (company, call, leg) => leg.state === 'talking' && (move(company, call, leg, 'hold'), true),
  Retrieve: (company, call, leg) => leg.state === 'held' && (move(company, call, leg, 'retrieve'), true),
};

function move(company: Company, call: Call, leg: Leg, name: keyof typeof moves, cause?: string): void {
  const { state, event, allowed, cause: usual }: Move = moves[name];
  leg.state = state;
  // A number outside keeps its state but has no clients or presence to update.
  if (!leg.person) return;
  const other = leg === call.from ? call.to : call.from;
  const record = {
    EVENT__NAME: event,
    EVENT_CAUSE_TEXT: cause ?? usual,
    EVENT_TIME: String(++company.callClock),
    ...referenceOf(call, leg),
    GLOBAL_CALL_ID: `g${call.id}`,
    DIALED_DIGITS: leg === call.from ? call.dialled : undefined,
    ...party('CALLING', company, call.from),
    ...party('CALLED', company, call.to),
    ...party('OTHER', company, other),
    ...(state === 'talking' && party('CONNECTED', company, other)),
    ALLOWED_FEATURES: String(allowed),
  };
  for (const session of company.sessions) {
    if (session.person !== leg.person || !session.services.has('callNotif')) continue;
    // Turning the record into JSON drops its undefined fields, such as the dialled digits for the
    // called side.
    const message = { nameValueList: JSON.stringify(record) };
    send(session, { source: 'callNotif', service: 'baseCallNotification', message });
  }
  // Needs the new state set above. Somebody with a second call stays 'in a call' when the first
  // one ends.
  const phone = phoneState(company, leg.person);
  if (phone !== leg.person.now.phone) change(company, leg.person, { phone });
}

/** By these four a client names the leg when it asks for something. */
export function referenceOf(call: Call, leg: Leg) {
  return {
    SESSION_ID: leg.session,
    EVENT_CALL_ID: `e${call.id}`,
    MONITOR_ID: `m${leg.device}`,
    THIS_DEVICE_NUM: leg.device,
  };
}

function party(role: string, company: Company, { device, person }: Leg): Record<string, string> {
  const named = person ?? findByNumber(company, device);
  return {
    [`DI2_${role}_DEVICE_DN`]: device,
    ...(named && { [`DI2_${role}_DEVICE_NAME`]: `${named.firstName} ${named.lastName}` }),
  };
}

/**
 * Any state but 'ringing' and 'ended' wins, so a held leg beside a ringing one gives 'in a call'.
 */
function phoneState(company: Company, person: Person): 'idle' | 'ringing' | 'in a call' {
  const legs = [...company.calls.values()].flatMap(({ from, to }) => [from, to]);
  const states = legs.filter((leg) => leg.person === person).map((leg) => leg.state);
  if (states.some((state) => state !== 'ringing' && state !== 'ended')) return 'in a call';
  return states.includes('ringing') ? 'ringing' : 'idle';
}

/** Writes the call into the history of everybody who took part. */
function remember(company: Company, call: Call): void {
  // Counts from the answer, not from the dialling; an unanswered call has 0 seconds.
  const seconds = call.answered ? Math.round((Date.now() - call.answered.getTime()) / 1000) : 0;
  const { from, to, id, started } = call;
  for (const [leg, other, type] of [
    [from, to, 'OUTGOING'],
    [to, from, call.answered ? 'INCOMING' : 'MISSED'],
  ] as const) {
    if (!leg.person) continue;
    const named = other.person ?? findByNumber(company, other.device);
    // The last argument marks the entry as fresh, which makes only a missed call unread.
    accountOf(company, leg.person).calls.unshift(
      callEntry(id, type, leg.person, named, other.device, started, seconds, true),
    );
  }
}
