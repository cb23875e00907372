import { pause } from '../../core/utils/waiting.ts';
import { isOutOfReach } from '../http/probe.ts';

/** What an event says of a phone and its call. */
interface PhoneEvent {
  EVENT__NAME?: string;
  SESSION_ID?: string;
  THIS_DEVICE_NUM?: string;
}

/** In ms. No request waits longer for its answer. */
const KEPT = 60_000;
/** How far an event may be behind a lost answer, in ms. */
const LATE = 1000;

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

let recent: { event: PhoneEvent; at: number }[] = [];

/** The server has told of a call. */
export function notePhoneEvent(event: PhoneEvent): void {
  const at = performance.now();
  recent = [...recent.filter((other) => at - other.at < KEPT), { event, at }];
}

/**
 * Begins with a request to a phone, and tells after a failure whether the phone has done it all the same: the answer got
 * lost, or the browser has repeated the request after a cut, and only the second one was refused.
 */
export function watchPhone(device: string | undefined, feature = '', sessionId?: string) {
  const begun = performance.now();
  const startsCall = !sessionId || feature === 'ConsultationCall';
  const sign = startsCall ? newCall : signs[feature];
  const isDone = () =>
    recent.some(
      ({ event, at }) =>
        at >= begun &&
        event.THIS_DEVICE_NUM === device &&
        (startsCall || event.SESSION_ID === sessionId) &&
        sign!.test(event.EVENT__NAME ?? ''),
    );
  return async (error: unknown): Promise<boolean> => {
    if (!sign) return false;
    const end = performance.now() + (isOutOfReach(error) ? LATE : 0);
    while (!isDone() && performance.now() < end) await pause(20);
    return isDone();
  };
}
