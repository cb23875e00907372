import type { CallV2 } from './call.ts';

// The bits of `CALL_ACTION` on a call. Without a call, each answers false.

export function addCallAction(call: CallV2 | null | undefined, actions: number): boolean {
  return setCallAction(call, (call?.action ?? 0) | actions);
}

export function setCallAction(call: CallV2 | null | undefined, actions: number): boolean {
  if (call) call.action = actions;
  return Boolean(call);
}

/** Answers whether one of them was set. */
export function removeCallAction(call: CallV2 | null | undefined, actions: number): boolean {
  if (!call?.hasAction(actions)) return false;
  return setCallAction(call, call.action & ~actions);
}
