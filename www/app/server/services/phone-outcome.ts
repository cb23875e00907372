import { Deferred } from '../../core/deferred.ts';
import { NEWS_TIME, pause } from '../../core/utils/waiting.ts';
import { isOutOfReach } from '../http/probe.ts';
import { USER } from '../user/index.ts';

/** The part of a phone event that tells which phone did what with which call. */
interface PhoneEvent {
  EVENT__NAME?: string;
  SESSION_ID?: string;
  THIS_DEVICE_NUM?: string;
  EVENT_CAUSE_TEXT?: string;
  DIALED_DIGITS?: string;
}

/** How long the answer may come after its event, in ms. */
const GAP = 1000;
/** Two numbers are the same if they agree in this many last digits. Call servers change what stands before them. */
const ENDING = 5;

/**
 * By feature, the events (or their causes) that follow when the phone has done it. Dialled digits have none. The
 * end of a call doesn't show that it was transferred: the other side may have hung up.
 */
const signs: Record<string, RegExp> = {
  Answer: /Established/,
  Hold: /CallHeld/,
  Retrieve: /Retrieved/,
  AlternateCall: /CallHeld|Retrieved/,
  TransferCall: /Transfer/,
  CompleteConference: /Conference/,
  Deflect: /Diverted|Cleared/,
  Clear: /Cleared/,
  CancelConsulationCall: /Cleared/,
};
/** The events that follow when a call has been placed. A phone that can't dial for others is rung first. */
const newCall = /Originated|Received/;

const watches = new Set<(event: PhoneEvent) => void>();

/** Call this with each phone event of the server. */
export function notePhoneEvent(event: PhoneEvent): void {
  for (const watch of watches) watch(event);
}

/**
 * Settles with the answer to a request to a phone. If the request fails although an event shows that the phone
 * has done it, resolves without an answer. The answer may have got lost, or the browser may have sent the request
 * twice after a cut, and only the second one was refused.
 */
export async function phoneOutcome(
  answer: Promise<unknown>,
  device: string | undefined,
  number = '',
  feature = '',
  sessionId?: string,
): Promise<unknown> {
  const startsCall = !sessionId || feature === 'ConsultationCall';
  const sign = startsCall ? newCall : signs[feature];
  const done = new Deferred();
  const watch = (event: PhoneEvent) => {
    const isAbout = startsCall ? isCallTo(number, event) : event.SESSION_ID === sessionId;
    const what = `${event.EVENT__NAME} ${event.EVENT_CAUSE_TEXT}`;
    if (isAbout && event.THIS_DEVICE_NUM === device && sign?.test(what)) done.resolve();
  };
  watches.add(watch);
  try {
    return await Promise.race([answer, done.promise.then(() => pause(GAP))]);
  } catch (error) {
    const end = pause(sign && isOutOfReach(error) ? NEWS_TIME : 0);
    return await Promise.race([done.promise, end.then(() => Promise.reject(error))]);
  } finally {
    watches.delete(watch);
  }
}

function isCallTo(number: string, { DIALED_DIGITS: dialled }: PhoneEvent): boolean {
  // A phone that fetches a call from another one is rung without a number.
  if (!dialled) return number === USER.account.handoffFeatureCode;
  const [wanted, called] = [number, dialled].map((text) => text.replace(/\D/g, '').slice(-ENDING));
  return wanted!.endsWith(called!) || called!.endsWith(wanted!);
}
