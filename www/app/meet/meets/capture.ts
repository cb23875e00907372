import type { CallV2 } from '../../calls/model/call.ts';
import {
  getPendingProperty,
  removePendingProperty,
  setPendingProperty,
} from '../../calls/model/pending-properties.ts';
import { calls } from '../../calls/model/state.ts';
import type { MeetBook } from './state.ts';
import { PSP_PLUGIN } from '../../softphone/native/plugin.ts';

// The call that carries a meet's voice is marked before it exists. The call model drops a mark that no call takes.

export function capture(
  book: MeetBook,
  key: string,
  value: unknown,
  isIncoming: boolean,
  number?: string,
): void {
  awaitConferenceCall();
  book.captureId = setPendingProperty(number, null, key, value, isIncoming, !isIncoming);
}

export function awaitConferenceCall(): void {
  PSP_PLUGIN.awaitZEBCall?.();
}

export function release(book: MeetBook): void {
  removePendingProperty(book.captureId);
  book.captureId = null;
}

export function isCapturing({ captureId }: MeetBook): boolean {
  return captureId !== null && getPendingProperty(captureId) !== null;
}

export function callWith(key: string): CallV2 | undefined {
  return calls.currentCalls.find(({ props }) => key in props);
}
