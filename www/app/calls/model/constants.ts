type ValueOf<Table> = Extract<Table[keyof Table], number>;

interface Named {
  /** The value's name, and on demand its number behind it: "RINGING(1)". */
  toString(value?: number, withNumber?: boolean): string;
}

function withNames<const Table extends Record<string, number>>(
  table: Table,
  describe: (table: Table, value: number, withNumber: boolean) => string = nameOfValue,
): Readonly<Table> & Named {
  const toString = (value: number, withNumber = false) => describe(table, value, withNumber);
  return Object.freeze(Object.defineProperty(table, 'toString', { value: toString }));
}

function nameOfValue(table: Record<string, number>, value: number, withNumber: boolean): string {
  const name = Object.keys(table).find((key) => table[key] === value);
  return name && !withNumber ? name : `${name}(${value})`;
}

function namesOfBits(table: Record<string, number>, bits: number, withNumber: boolean): string {
  const names = Object.keys(table).filter((key) => (bits === 0 ? table[key] === 0 : table[key]! & bits));
  const text = names.length === 1 ? names[0]! : `[${names.join(',')}]`;
  return withNumber ? `${text}(${bits})` : text;
}

/**
 * The states of a call and of each of its sessions, with those that may follow. Each may also end at once, in IDLE.
 * A call shows the state of the part that leads it, and so moves too when another part takes the lead.
 */
export const CALL_STATE = withNames({
  /** New. → RINGING, CALLING, ACTIVE, FAILED */
  CONNECTING: -1,
  /** Over. → ACTIVE, for a call that a conference had taken in and gives back */
  IDLE: 0,
  /** → ANSWERING, ACTIVE, TERMINATING, FAILED */
  RINGING: 1,
  /** → ACTIVE, TERMINATING, FAILED */
  ANSWERING: 2,
  /** → ACTIVE, TERMINATING, FAILED */
  CALLING: 3,
  /** → TERMINATING; CALLING, when the server has called the softphone back and now rings the other side */
  ACTIVE: 4,
  /** → the state before, when the server refuses to end the call */
  TERMINATING: 5,
  /** → TERMINATING, when the user hangs up before the call ends by itself */
  FAILED: 6,
});
export type CallState = ValueOf<typeof CALL_STATE>;

export const HOLD_STATE = withNames({
  UNKNOWN: -1,
  NO_HOLD: 0,
  LOCAL_HOLD: 1,
  REMOTE_HOLD: 2,
  INACTIVE: 3,
  /** Held, but the server doesn't offer to retrieve it. */
  UNKNOWN_HOLD: 4,
});
export type HoldState = ValueOf<typeof HOLD_STATE>;

export const CALL_DIRECTION = withNames({ UNKNOWN: 0, OUTGOING: 1, INCOMING: 2 });
export type CallDirection = ValueOf<typeof CALL_DIRECTION>;

/** Bits for what this app has asked of a call. The server's events are read against them. */
export const CALL_ACTION = withNames(
  {
    NONE: 0,
    HANDOFF: 1,
    TRANSFER: 2,
    HOLD: 4,
    /** Marks the call that a consultation has put aside. */
    CONSULT: 8,
    BLIND_TRANSFER: 16,
    RETRIEVE: 32,
    /** The call goes back on hold when the server next reports it retrieved. */
    PENDING_HOLD: 64,
    END_CALL: 128,
  },
  namesOfBits,
);

/** What is shown of a call whose number is unpublished. */
export const CALL_PUBLISH_STATE = { NONE: 0, NUMBER: 1, CONTACT: 2 } as const;
export type PublishState = ValueOf<typeof CALL_PUBLISH_STATE>;

/** The bits of an event's mask, in the order in which a log names them. */
export const CALL_FEATURES = {
  ANSWER: 2,
  CONFERENCE: 512,
  SPLIT_CONFERENCE: 1024,
  CONSULTATION: 2048,
  CANCEL_CONSULTATION: 4096,
  TRANSFER: 8192,
  CLEAR: 262_144,
  HOLD: 2_097_152,
  RETRIEVE: 4_194_304,
  TAP: 1,
  REDIRECT: 8,
  WAITING: 16,
  SET_CALL_ME_BACK: 32,
  INTRUDE: 64,
  ALTERNATE: 128,
  TRADE: 256,
  SEND_CALL_BACK_MSG: 16_384,
  SET_ACCOUNT_CODE: 65_536,
  NEW_CALL: 131_072,
  OUTPLUSE_DIGITS: 524_288,
  LISTEN: 536_870_912,
  ASSIGN_CALLER_ID: 1_073_741_824,
  ALTER_DEVICE_WORKTIMER: 2_147_483_648,
} as const;

export const CALL_MODEL_EVENT = 'callModelEvent' as const;

export const CALL_EVENT = {
  NEW_CALL: 'newCall',
  NEW_SESSION: 'newSession',
  NEW_PSP_CALL: 'newPspCall',
  CALL_STATE_CHANGED: 'callStateChanged',
  CALL_UPDATED: 'callUpdated',
  CALL_MERGED: 'callMerged',
  CALL_CLEARED: 'callCleared',
  CALL_SESSION_CLEARED: 'callSessionCleared',
  CALL_PSP_CALL_CLEARED: 'callPspCallCleared',
  CALL_FAILED: 'callFailed',
  CALL_SESSION_FAILED: 'callSessionFailed',
  CALL_PSP_CALL_FAILED: 'callPspCallFailed',
  CALL_CONFERENCED: 'callConferenced',
  CALL_CONFERENCE_SPLIT: 'callConferenceSplit',
  CALL_DTMF_SENT: 'callDtmfSent',
  MEDIA_STATE_CHANGED: 'mediaStateChanged',
  DEVICE_STATE_CHANGED: 'deviceStateChanged',
  CALL_STATS_UPDATED: 'callStatsUpdated',
} as const;
export type CallEventType = (typeof CALL_EVENT)[keyof typeof CALL_EVENT];

/** The tag of the call model's log lines. */
export const TAG = 'CallModel';
