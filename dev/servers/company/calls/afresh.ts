import type { Company } from '../company.ts';
import type { Session } from '../sessions.ts';
import { partiesOf, report, type Fields } from './events.ts';
import { isConnected, legsOf, type Leg, type LegState } from './records.ts';

/** A client empties its list once more just after it has subscribed. */
const SETTLE_MS = 50;

const timers = new WeakMap<Session, NodeJS.Timeout>();

/** Tells a client that has subscribed of the calls that go on. One that subscribes twice hears it once. */
export function reportAfresh(company: Company, session: Session): void {
  clearTimeout(timers.get(session));
  // Of later ones it hears as they begin.
  const running = legsOf(company, session.person);
  const reportAll = () => {
    for (const leg of running) if (leg.state !== 'ended') retell(company, leg, session);
  };
  timers.set(session, setTimeout(reportAll, SETTLE_MS).unref());
}

/** The shortest row of events that leads to the leg's state: not every event makes a client create a call. */
function retell(company: Company, leg: Leg, session: Session): void {
  const tell = (state: LegState, event: string, cause?: string, more?: Fields, about = leg) =>
    report(company, { ...about, state }, event, { EVENT_CAUSE_TEXT: cause, ...more }, session);
  const { state, consultation } = leg;
  const isConsulting = consultation?.consulting === leg;
  if (state === 'ringing') return tell(state, 'CallReceivedEvent', 'NewCallInvoked');
  if (isConsulting || !isConnected(leg)) {
    tell('dialled', 'CallOriginatedEvent', isConsulting ? 'ConsCallInvoked' : 'NewCallInvoked');
  }
  if (state === 'calling') tell(state, 'CallDeliveredEvent');
  if (state === 'failed') tell(state, 'CallFailedEvent', leg.cause);
  if (!isConnected(leg)) return;

  tell('talking', 'CallEstablishedEvent');
  if (leg.party.call.parties.length > 2) {
    tell('talking', 'CallConferencedEvent', 'ConferenceInvoked', { PARTIES: partiesOf(company, leg) });
  }
  if (state === 'held') tell(state, 'CallHeldEvent', 'HardHoldInvoked');
  if (isConsulting && consultation.source.state === 'talking') {
    tell('talking', 'CallRetrievedEvent', 'AlternateCallInvoked', {}, consultation.source);
  }
}
