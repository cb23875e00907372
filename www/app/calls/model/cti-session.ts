import type { Deferred } from '../../core/deferred.ts';
import type { Destination } from '../../server/user/numbers/destination-record.ts';
import { CALL_DIRECTION, CALL_STATE, HOLD_STATE } from './constants.ts';
import type { CallDirection, CallState, HoldState } from './constants.ts';
import { allows, type CtiCallEvent } from './cti-event.ts';

/** Sending has stopped at a ";" and waits for the user to type on. */
export interface DtmfProgress {
  msg: 'pendingDtmf';
  reason: 'wait';
  pendingDtmf: string;
}

interface PendingDtmf {
  isSending: boolean;
  /** What is still to be sent, with its pauses (",") and waits (";"). */
  sequence: string;
  deferred?: Deferred;
  onProgress?: (progress: DtmfProgress) => void;
}

/** A call's leg on one of the user's phones. */
export class CtiSession {
  readonly sessionId: string;
  state: CallState = CALL_STATE.CONNECTING;
  holdState: HoldState = HOLD_STATE.NO_HOLD;
  direction: CallDirection = CALL_DIRECTION.UNKNOWN;
  #latestEvent!: CtiCallEvent;
  /** When the latest event came, in ms since 1970 on the device's clock. */
  heardAt = 0;
  /** While it is held: the last event before the hold. */
  latestActiveEvent?: CtiCallEvent;
  /** What it was by these events, before the server agreed to hold it or to take it back. */
  reported?: { events: unknown[]; state: object };
  /** How many requests to hold it the server hasn't answered yet. */
  unansweredHolds = 0;
  pendingDtmf: PendingDtmf = { isSending: false, sequence: '' };
  sentDtmf = '';
  /** The user's destinations on which it rings or runs. */
  destinations: Destination[] = [];
  callerName?: string;

  constructor(event: CtiCallEvent = {}) {
    this.sessionId = event.SESSION_ID ?? '';
    this.latestEvent = event;
  }

  get latestEvent(): CtiCallEvent {
    return this.#latestEvent;
  }

  set latestEvent(event: CtiCallEvent) {
    this.#latestEvent = event;
    this.heardAt = Date.now();
  }

  /** Whether the server offers one of the features now, or on demand did so before the hold. */
  isFeatureAllowed(features: number, orBeforeHold = false): boolean {
    return allows(this.latestEvent, features) || (orBeforeHold && allows(this.latestActiveEvent, features));
  }

  setNotHeld(): HoldState {
    delete this.latestActiveEvent;
    return (this.holdState = HOLD_STATE.NO_HOLD);
  }
}
