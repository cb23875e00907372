import { accountOf } from '../account.ts';
import type { Company } from '../company.ts';
import type { Person } from '../people.ts';
import { send, type Session } from '../sessions.ts';
import { dial } from './switch.ts';

// Calls through the office: a client announces a call from its user's mobile, and the call is made when that mobile
// dials the office.

/** An announced call. Each person can have only one, as the office recognises a mobile only by its number. */
export interface CallThrough {
  session: Session;
  requestId: unknown;
  mobile: string;
  number: string;
  /** In ms since 1970. */
  asked: number;
  ends: number;
}

/** In seconds. */
const USUAL_PATIENCE = 30;

export function requestCallThrough(
  company: Company,
  session: Session,
  request: Record<string, unknown>,
): void {
  const { requestId, callingNumber: mobile, destinationNumber: number, requestTimeoutInSeconds } = request;
  const account = accountOf(company, session.person);
  const refuse = (description: string) =>
    tell(session, 'callThroughFailureResponse', { requestId, description });
  const [dialInNumber] = company.accessNumbers;
  const own = account.destinations.find((each) => each.number === mobile);
  if (!dialInNumber) return refuse('No call numbers configured');
  if (!own) return refuse('Configuration Error, contact system administrator');
  if (!number || typeof number !== 'string') return refuse('There is no number to call');
  const asked = Date.now();
  const ends = asked + (Number(requestTimeoutInSeconds) || USUAL_PATIENCE) * 1000;
  account.callThrough = { session, requestId, mobile: own.number, number, asked, ends };
  tell(session, 'callThroughSuccessResponse', { requestId, dialInNumber });
}

/** Handles a call from the person's mobile to the office, and answers whether it was announced. */
export function dialIn(company: Company, person: Person): boolean {
  const account = accountOf(company, person);
  const expected = account.callThrough;
  delete account.callThrough;
  if (!expected || Date.now() > expected.ends) return false;
  const { session, requestId, mobile, number } = expected;
  const { state, cause = '' } = dial(company, person, number, { number: mobile, hotDesk: true });
  const outcome =
    state === 'failed'
      ? { callState: 'FAILED', description: cause.replace(/\B[A-Z]/g, ' $&') }
      : { callState: 'COMPLETED' };
  tell(session, 'callThroughInProgressEvent', { requestId, ...outcome });
  return true;
}

/** The request's id is a number for the client, and comes back as a text. */
function tell(session: Session, service: string, message: Record<string, unknown>): void {
  send(session, {
    source: 'fmc',
    service: service.toUpperCase(),
    message: { ...message, requestId: String(message.requestId) },
  });
}
