import type { CallV2 } from './call.ts';

// A call's bits of `CALL_ACTION`. Each function answers false without a call.

export function addCallAction(call: CallV2 | null | undefined, actions: number): boolean {
  return setCallAction(call, (call?.action ?? 0) | actions);
}

export function setCallAction(call: CallV2 | null | undefined, actions: number): boolean {
  if (call) call.action = actions;
  return Boolean(call);
}

/** Answers whether one of the bits was set. */
export function removeCallAction(call: CallV2 | null | undefined, actions: number): boolean {
  if (!call?.hasAction(actions)) return false;
  return setCallAction(call, call.action & ~actions);
}
