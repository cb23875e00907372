import { generateEnum } from '../../core/utils/enums.ts';
import type { ServerError } from '../../server/errors.ts';

export const SyncError = generateEnum(['NONE', 'GENERAL', 'PIN', 'LOCKED', 'SYSTEM_BUSY']);

export const PlaybackError = generateEnum([
  'NOT_FOUND',
  'INVALID_TYPE',
  'INVALID_RESPONSE',
  'EMPTY_RESPONSE',
  'REQUEST_FAILED',
  'REQUEST_FAILED_OR_DELETED',
  'AUDIO_ERROR',
  'NO_SPEAKER',
]);

export class VoicemailLoadError extends Error {
  /** One of `PlaybackError`. */
  readonly code: number;

  constructor(text: string, code: number) {
    super(text);
    this.code = code;
  }
}

interface Refusal {
  apperror?: { code?: string; message?: { parameters?: { parameter?: unknown } } };
}

/** Why the mailbox couldn't be opened: one of `SyncError`. */
export function syncErrorOf(error: unknown): number {
  const refusal = (error as ServerError<Refusal | undefined> | undefined)?.data?.apperror;
  if (refusal?.code === 'SYSTEM_BUSY') return SyncError.SYSTEM_BUSY;
  for (const parameter of [refusal?.message?.parameters?.parameter].flat()) {
    const text = String(parameter).toLowerCase();
    if (text.includes('invalid passcode')) return SyncError.PIN;
    if (text.includes('mailbox locked')) return SyncError.LOCKED;
  }
  return SyncError.GENERAL;
}
