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
  latestEvent: CtiCallEvent;
  /** While it is held: the last event before the hold. */
  latestActiveEvent?: CtiCallEvent;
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

  /** Whether the server allows one of the features now or, with `orBeforeHold`, allowed it before the hold. */
  isFeatureAllowed(features: number, orBeforeHold = false): boolean {
    return allows(this.latestEvent, features) || (orBeforeHold && allows(this.latestActiveEvent, features));
  }

  setNotHeld(): HoldState {
    delete this.latestActiveEvent;
    return (this.holdState = HOLD_STATE.NO_HOLD);
  }
}
