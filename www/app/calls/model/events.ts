import { Messenger } from '../../core/bus.ts';
import { LOG } from '../../core/log.ts';
import type { AudioStats } from '../../softphone/sip/types.ts';
import { CALL_UI } from '../ui/index.ts';
import type { CallV2 } from './call.ts';
import { CALL_MODEL_EVENT, TAG, type CallEventType, type CallState, type HoldState } from './constants.ts';
import type { CtiSession } from './cti-session.ts';
import { digitsForLog } from '../../core/text/dialled.ts';
import { asText, getLogCall, pspCallForLog, sessionForLog } from './log-form.ts';
import type { PspCall } from './psp-call.ts';
import { calls } from './state.ts';

/** The fields of an event. Its type decides which of them it has. */
export interface CallEventFields {
  sessionId?: string;
  /** The session that was removed, or has failed. */
  session?: CtiSession | null;
  isPspEvent?: boolean;
  isPresenceEvent?: boolean;
  oldState?: CallState;
  oldHoldState?: HoldState;
  /** The call that a merge has absorbed. */
  mergedFrom?: CallV2;

  /** No call is left. */
  isIdle?: boolean;
  callTransferred?: boolean;
  isHandOff?: boolean;
  causeText?: string;
  pspCall?: PspCall;
  callStateChanged?: boolean;
  sipResponseCode?: string | number;
  extendedErrorCode?: string | number;

  /** The calls that a conference has taken in, and those that its split has given back. */
  callsSlaved?: boolean;
  srcCalls?: CallV2[];
  heldCalls?: CallV2[];
  deviceDropped?: boolean;

  sentDtmf?: string;
  newDtmf?: string;

  audioChanged?: boolean;
  videoChanged?: boolean;
  audioPath?: number;
  micMuted?: boolean;
  speakerMuted?: boolean;
  videoState?: number;
  videoChannel?: unknown;
  localAudioStats?: AudioStats;
  remoteAudioStats?: AudioStats;
}

export interface CallModelEvent extends CallEventFields {
  name: typeof CALL_MODEL_EVENT;
  type: CallEventType;
  /** Null for what concerns the whole model. */
  callV2: CallV2 | null;
}

/** Tells of a change. The call screens' controller hears first, and only what that doesn't take goes on the bus. */
export function broadcastCallEvent(
  type: CallEventType,
  call: CallV2 | null,
  fields: CallEventFields = {},
): void {
  const event: CallModelEvent = { name: CALL_MODEL_EVENT, type, callV2: call, ...fields };
  try {
    LOG.i(TAG, () => `broadcastCallEvent(${type}) ${describe(call, fields)}`);
  } catch (error) {
    LOG.e(TAG, `broadcastCallEvent(${type}) log error: ${error}`);
  }
  if (!CALL_UI.handleCallEvents(event)) Messenger.postBroadcastMessage(event);
}

function describe(call: CallV2 | null, fields: CallEventFields): string {
  const { session, pspCall, mergedFrom, srcCalls, heldCalls, sentDtmf, newDtmf } = fields;
  const shown = {
    ...fields,
    session: session && sessionForLog(session),
    pspCall: pspCall && pspCallForLog(pspCall),
    mergedFrom: mergedFrom && getLogCall(mergedFrom),
    srcCalls: srcCalls?.map((each) => each.getLoggerId()),
    heldCalls: heldCalls?.map((each) => each.getLoggerId()),
    sentDtmf: sentDtmf && digitsForLog(sentDtmf),
    newDtmf: newDtmf && digitsForLog(newDtmf),
  };
  if (!call) return asText(shown);
  const { ctiCallId, pspCallId, published } = call;
  const record = calls.debugLog ? getLogCall(call, true) : asText({ ctiCallId, pspCallId });
  return `${asText(shown, published)}, callV2: ${record}`;
}
