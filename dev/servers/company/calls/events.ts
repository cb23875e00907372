import { findByNumber, type Company } from '../company.ts';
import type { Person } from '../people.ts';
import { send, type Session } from '../sessions.ts';
import { isConnected, otherParties, type Identity, type Leg } from './records.ts';
import { inTurn } from './report-order.ts';

/** The bits of an event's mask, which say what a client may do with the leg. */
export const may = {
  answer: 2,
  redirect: 8,
  alternate: 128,
  conference: 512,
  split: 1024,
  consult: 2048,
  cancel: 4096,
  transfer: 8192,
  clear: 262_144,
  digits: 524_288,
  hold: 2_097_152,
  retrieve: 4_194_304,
};

export function maskOf({ state, consultation, party, phone }: Leg): number {
  switch (state) {
    case 'ringing':
      return (phone.softphone ? 0 : may.answer) | may.redirect | may.clear;
    case 'dialled':
    case 'failed':
      return consultation ? may.cancel : may.clear;
    case 'calling':
      return consultation ? may.cancel | may.transfer : may.clear;
    case 'talking':
      if (consultation) return may.digits | may.alternate | may.cancel | may.transfer | may.conference;
      return may.digits | may.hold | may.clear | (party.call.parties.length > 2 ? may.split : may.consult);
    case 'held':
      return may.retrieve | (consultation ? may.alternate : may.clear | may.consult);
    case 'ended':
      return 0;
  }
}

export type Fields = Record<string, string | undefined>;

const callIdOf = (leg: Leg) => leg.session.split('_')[0]!;
export const globalIdOf = (leg: Leg) => `g${callIdOf(leg)}`;

/** The four fields by which a client names the leg in its requests. */
export function referenceOf(leg: Leg) {
  return {
    SESSION_ID: leg.session,
    EVENT_CALL_ID: `e${callIdOf(leg)}`,
    MONITOR_ID: `m${leg.phone.number}`,
    THIS_DEVICE_NUM: leg.phone.number,
  };
}

/** Reports the state of a leg to the owner's clients, or only to one of them. */
export function report(company: Company, leg: Leg, event: string, more: Fields = {}, only?: Session): void {
  const { party, phone } = leg;
  if (!party.person || phone.silent) return;
  tell(company, party.person, { EVENT__NAME: event, ...describe(company, leg), ...more }, only);
}

/** How many events share one time, as the switch times them coarsely. */
const TICK = 4;

/**
 * One kind of call server repeats what was dialled, and names everybody. The other leaves colleagues' names to the
 * directory, and tells everything twice.
 */
const isTalkative = ({ callServer }: Company) => callServer.startsWith('KOLBREK');

export function tell(company: Company, person: Person, event: Fields, only?: Session): void {
  const time = Math.floor(++company.callClock / TICK);
  const message = { nameValueList: JSON.stringify({ ...event, EVENT_TIME: String(time) }) };
  inTurn(person, () => {
    for (const session of only ? [only] : company.sessions) {
      if (session.person !== person || !session.services.has('callNotif')) continue;
      const notification = { source: 'callNotif', service: 'baseCallNotification', message };
      send(session, notification);
      if (!isTalkative(company)) send(session, notification);
    }
  });
}

function describe(company: Company, leg: Leg): Fields {
  const { party, consultation } = leg;
  const { group } = party.call;
  const isCaller = party.dialled !== undefined;
  // Somebody who calls a group learns only from the answer whom they have reached.
  const other = (party.call.unrung ? undefined : otherParties(party)[0]) ?? party.peer;
  const source = consultation?.source;
  return {
    ...referenceOf(leg),
    GLOBAL_CALL_ID: globalIdOf(leg),
    PRIMARY_CALL_ID: source && source.session !== leg.session ? globalIdOf(source) : undefined,
    DIALED_DIGITS: isTalkative(company) ? party.dialled : undefined,
    ...(leg.phone.hotDesk && { EHDU_NUMBER: leg.phone.number, EHDU_FLAG: leg.phone.number }),
    ...fieldsOf(company, 'CALLING', isCaller ? party : other),
    ...fieldsOf(company, 'CALLED', isCaller ? other : party),
    ...fieldsOf(company, 'OTHER', other),
    ...(isConnected(leg) && fieldsOf(company, 'CONNECTED', other)),
    ...(group &&
      !isCaller && {
        GROUP_NUMBER: group.number,
        GROUP_NAME: group.name,
        DI2_ORIG_DEST_DEVICE_DN: group.number,
        DI2_ORIG_DEST_DEVICE_NAME: group.name,
      }),
    ALLOWED_FEATURES: String(maskOf(leg)),
  };
}

export function fieldsOf(company: Company, role: string, who: Identity): Fields {
  if (who.withheld) return {};
  const name = who.person && !isTalkative(company) ? undefined : nameOf(company, who);
  return { [`DI2_${role}_DEVICE_DN`]: who.number, [`DI2_${role}_DEVICE_NAME`]: name };
}

/** The name of a party; undefined if the company doesn't know them. */
export function nameOf(company: Company, { person, number, withheld }: Identity): string | undefined {
  const named = withheld ? undefined : (person ?? findByNumber(company, number));
  return named && `${named.firstName} ${named.lastName}`;
}

/** The list of everybody in a conference. The person who gets it is listed with the number of their phone. */
export function partiesOf(company: Company, leg: Leg): string {
  const entries = leg.party.call.parties.map((party) => {
    const number = party === leg.party ? leg.phone.number : party.number;
    return party.withheld
      ? 'PARTY[****|Anonymous|****]'
      : `PARTY[${number}|${nameOf(company, party) ?? ''}|]`;
  });
  return entries.join('');
}
