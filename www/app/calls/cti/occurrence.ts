import type { States } from '../model/call-states.ts';
import type { CallV2 } from '../model/call.ts';
import type { CtiCallEvent } from '../model/cti-event.ts';
import type { CtiSession } from '../model/cti-session.ts';
import { broadcastCallEvent } from '../model/events.ts';
import type { CtiCallLookup } from '../model/find-call.ts';

/** An event together with the call and the session that it is about. */
export interface Occurrence {
  event: CtiCallEvent;
  cause: string | undefined;
  call: CallV2;
  session: CtiSession;
  sessionId: string;
  lookup: CtiCallLookup;
}

/** Handles an event in one go: it never waits for a request that it starts. */
export type Handler = (occurrence: Occurrence) => void;

export function statesOf({ state, holdState }: States): States {
  return { state, holdState };
}

/**
 * Announces the one most important thing that has happened to the call. Returns whether there was any. `before` are its
 * states before the handler changed them.
 */
export function announce({ call, sessionId, lookup }: Occurrence, before: States = call): boolean {
  const { isNewCall, isNewSession, mergedFrom, callDataChanged } = lookup;
  if (isNewCall) broadcastCallEvent('newCall', call, { sessionId });
  else if (isNewSession) broadcastCallEvent('newSession', call, { sessionId });
  else if (mergedFrom) broadcastCallEvent('callMerged', call, { sessionId, mergedFrom });
  else if (before.state !== call.state || before.holdState !== call.holdState)
    announceStates(call, before, sessionId);
  else if (callDataChanged) broadcastCallEvent('callUpdated', call, { sessionId });
  else return false;
  return true;
}

export function announceStates(
  call: CallV2,
  before: Partial<States>,
  sessionId = call.getFirstSession()?.sessionId,
): void {
  const { state: oldState = call.state, holdState: oldHoldState } = before;
  broadcastCallEvent('callStateChanged', call, { sessionId, oldState, oldHoldState });
}

/** Runs a request without waiting for it. Its failure is reported where it is sent. */
export function inBackground(request: Promise<unknown>): void {
  request.catch(() => {});
}
