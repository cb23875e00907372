import type { Company } from '../company.ts';
import type { Session } from '../sessions.ts';
import { partiesOf, report, type Fields } from './events.ts';
import { isConnected, legsOf, type Leg, type LegState } from './records.ts';

/** Tells a client that has just subscribed of the running calls, each time that it does so. */
export function reportAfresh(company: Company, session: Session): void {
  for (const leg of legsOf(company, session.person)) retell(company, leg, session);
}

/**
 * Repeats the events that lead to the leg's state. It takes several, as not every event makes a client create a
 * call.
 */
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
