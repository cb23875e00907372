import type { CallV2 } from '../../../calls/model/call.ts';
import { hasEnded } from '../../../calls/ui/list/primary.ts';

/**
 * In ms. When the call in front ends, the next one comes under the same buttons. The second half of a double click, or
 * a press at the moment when the other side hangs up, is still meant for the first, and would end the next one too.
 */
export const LATE_PRESS = 1000;

/** In ms. A press just when a call comes is meant for what its buttons have taken the place of. */
export const EARLY_PRESS = 500;

export function isNextAfter(before: CallV2 | undefined, call: CallV2): boolean {
  return before !== undefined && before !== call && hasEnded(before);
}
