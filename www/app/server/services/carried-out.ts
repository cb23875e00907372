import { Deferred } from '../../core/deferred.ts';
import { pause } from '../../core/utils/waiting.ts';
import { isOutOfReach } from '../http/probe.ts';
import { USER } from '../user/index.ts';

/** What an event says of a phone and its call. */
interface PhoneEvent {
  EVENT__NAME?: string;
  SESSION_ID?: string;
  THIS_DEVICE_NUM?: string;
  EVENT_CAUSE_TEXT?: string;
  DIALED_DIGITS?: string;
}

/** How far an answer and its event may be apart, in ms. */
const GAP = 1000;
/** How many digits at the end tell two numbers apart. Call servers add and remove what stands before them. */
const ENDING = 5;

/**
 * The events, or their causes, that follow when a phone has done what it was asked for. None follows digits. The end of
 * a call is no sign of its transfer: the other side may have hung up.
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
/** A phone that can't dial for others is rung first. */
const newCall = /Originated|Received/;

const watches = new Set<(event: PhoneEvent) => void>();

/** The server has told of a call. */
export function notePhoneEvent(event: PhoneEvent): void {
  for (const watch of watches) watch(event);
}

/**
 * Settles with the answer to a request that was sent to a phone, or without one when the phone has done its work all the
 * same: the answer got lost, or the browser has repeated the request after a cut, and only the second one was refused.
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
    const end = pause(sign && isOutOfReach(error) ? GAP : 0);
    return await Promise.race([done.promise, end.then(() => Promise.reject(error))]);
  } finally {
    watches.delete(watch);
  }
}

function isCallTo(number: string, { DIALED_DIGITS: dialled }: PhoneEvent): boolean {
  // A phone that fetches a call is rung without a number.
  if (!dialled) return number === USER.account.handoffFeatureCode;
  const [wanted, called] = [number, dialled].map((text) => text.replace(/\D/g, '').slice(-ENDING));
  return wanted!.endsWith(called!) || called!.endsWith(wanted!);
}
