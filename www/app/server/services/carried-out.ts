import { Deferred } from '../../core/deferred.ts';
import { pause } from '../../core/utils/waiting.ts';
import { isOutOfReach } from '../http/probe.ts';

/** What an event says of a phone and its call. */
interface PhoneEvent {
  EVENT__NAME?: string;
  SESSION_ID?: string;
  THIS_DEVICE_NUM?: string;
}

/** How far an answer and its event may be apart, in ms. */
const GAP = 1000;

/** The events that follow when a phone has done what it was asked for. None follows digits. */
const signs: Record<string, RegExp> = {
  Answer: /Established/,
  Hold: /Held/,
  Retrieve: /Retrieved/,
  AlternateCall: /Held|Retrieved/,
  TransferCall: /Transferred|Cleared/,
  CompleteConference: /Conferenced|Cleared/,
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
  feature = '',
  sessionId?: string,
): Promise<unknown> {
  const startsCall = !sessionId || feature === 'ConsultationCall';
  const sign = startsCall ? newCall : signs[feature];
  const done = new Deferred();
  const watch = ({ EVENT__NAME = '', SESSION_ID, THIS_DEVICE_NUM }: PhoneEvent) => {
    const isAbout = THIS_DEVICE_NUM === device && (startsCall || SESSION_ID === sessionId);
    if (isAbout && sign?.test(EVENT__NAME)) done.resolve();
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
