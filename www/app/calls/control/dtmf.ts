import { Deferred } from '../../core/deferred.ts';
import { LOG } from '../../core/log.ts';
import { pause } from '../../core/utils/waiting.ts';
import { SERVICES } from '../../server/services/index.ts';
import { CALL_STATE, TAG } from '../model/constants.ts';
import type { CtiSession, DtmfProgress } from '../model/cti-session.ts';
import { broadcastCallEvent } from '../model/events.ts';
import { digitsForLog } from '../../core/text/dialled.ts';
import { callOf, referenceOf, refuse, type MaybeSession } from './request.ts';

/** The pause that each "," stands for. */
const PAUSE_MS = 2000;

type OnProgress = (progress: DtmfProgress) => void;

/** Sends keys of the keypad, after the digits that are still to be sent. A key also ends the wait at a ";". */
export function sendTimedCtiDtmf(
  session: MaybeSession,
  digits: string,
  onProgress?: OnProgress,
): Promise<void> {
  if (!session || !referenceOf(session) || !callOf(session) || !digits)
    return refuse('sendTimedCtiDtmf', session);
  if (session.state !== CALL_STATE.ACTIVE)
    return refuse('sendTimedCtiDtmf', session, 'the session is not active');
  session.pendingDtmf.sequence += digits;
  return flushSessionDtmf(session, onProgress);
}

/** Sends the session's sequence. It settles once, at the very end, however often it has waited for the user. */
export function flushSessionDtmf(session: CtiSession, onProgress?: OnProgress): Promise<void> {
  const pending = session.pendingDtmf;
  const { promise } = (pending.deferred ??= new Deferred());
  pending.onProgress ??= onProgress;
  if (!pending.isSending) void flush(session, pending.deferred);
  return promise;
}

async function flush(session: CtiSession, outcome: Deferred): Promise<void> {
  const pending = session.pendingDtmf;
  pending.isSending = true;
  try {
    while (pending.sequence) {
      const [piece] = /^[^,;]+|./.exec(pending.sequence)!;
      pending.sequence = pending.sequence.slice(piece.length);
      if (piece === ';') {
        pending.isSending = false;
        return pending.onProgress?.({ msg: 'pendingDtmf', reason: 'wait', pendingDtmf: pending.sequence });
      }
      await (piece === ',' ? pause(PAUSE_MS) : sendCtiDtmf(session, piece));
    }
    outcome.resolve();
  } catch (error) {
    LOG.e(
      TAG,
      `flushSessionDtmf(${session.sessionId}) failed, dropping ${digitsForLog(pending.sequence) || 'nothing'}`,
    );
    outcome.reject(error);
  }
  session.pendingDtmf = { isSending: false, sequence: '' };
}

export async function sendCtiDtmf(session: CtiSession, newDtmf: string): Promise<void> {
  const reference = referenceOf(session);
  if (!reference) return refuse('sendCtiDtmf', session);
  await SERVICES.sendWebCallDTMF(...reference, newDtmf);
  session.sentDtmf += newDtmf;
  const { sessionId, sentDtmf } = session;
  const call = callOf(session);
  if (call) broadcastCallEvent('callDtmfSent', call, { sessionId, sentDtmf, newDtmf });
}
