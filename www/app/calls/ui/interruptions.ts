import { on } from '../../core/bus.ts';
import type { CallV2 } from '../model/call.ts';
import { CALL_STATE } from '../model/constants.ts';
import { CALL_UI_EVENT } from './constants.ts';
import type { CallUiEntry } from './list/entry.ts';
import { ui } from './state.ts';

/** Calls `run` when a call begins or is answered, on whichever phone, so that playback can stop. */
export function onInterruption(run: () => void, signal: AbortSignal): void {
  /** Whether people talk, by call. */
  let before = new Map<CallV2, boolean>();
  const isInterrupted = (calls: readonly CallUiEntry[]) => {
    const now = new Map(calls.map(({ callV2, state }) => [callV2, state === CALL_STATE.ACTIVE]));
    const isNews = [...now].some(
      ([call, isTalking]) => !before.has(call) || (isTalking && !before.get(call)),
    );
    before = now;
    return isNews;
  };
  isInterrupted(ui.entries);
  on(CALL_UI_EVENT, ({ calls }) => isInterrupted(calls) && run(), signal);
}
