import { LOG } from '../../core/log.ts';
import { CALLS } from '../index.ts';
import { dialStringForLog } from '../../core/text/dialled.ts';
import type { CallUiEntry } from './list/entry.ts';
import type { CallUiEvent } from './state.ts';

/** Fields that hold what the user has keyed in: PINs and card numbers. */
const DIGITS = new Set(['dtmfHistory', 'sentDtmf', 'pendingDtmf']);

export function getUIMsgLogString(message: CallUiEvent): string {
  return CALLS.debugLog ? longForm(message) : shortForm(message);
}

function shortForm(message: CallUiEvent): string {
  const { name, type, view, banner, pendingFeature, nrCalls, isIdle } = message;
  const call = message.primaryCall?.callV2;
  const primaryCall = call ? `{ctiCallId: ${call.ctiCallId}, pspCallId: ${call.pspCallId}}` : 'null';
  const fields = { name, type, view, banner, pendingFeature, nrCalls, primaryCall, isIdle };
  const pairs = Object.entries(fields).map(([field, value]) => `${field}: ${value}`);
  return `{${pairs.join(', ')}}`;
}

function longForm(message: CallUiEvent): string {
  const { primaryCall, calls } = message;
  const copy = { ...message, primaryCall: primaryCall && logEntry(primaryCall), calls: calls.map(logEntry) };
  return JSON.stringify(copy, (key, value: unknown) =>
    DIGITS.has(key) ? undefined : LOG.obfuscate(key, value),
  );
}

function logEntry(entry: CallUiEntry): object {
  return {
    ...entry,
    displayNumber: dialStringForLog(entry.displayNumber),
    callV2: CALLS.getLogCall(entry.callV2),
    // The call lists the participants.
    confParticipants: entry.confParticipants.length,
    answerDests: entry.answerDests.map(({ id, clDisplayLabel }) => `#${id}: ${clDisplayLabel}`),
  };
}
