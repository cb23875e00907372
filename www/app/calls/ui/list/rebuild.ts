import { CALLS } from '../../index.ts';
import type { CallV2 } from '../../model/call.ts';
import { CALL_STATE } from '../../model/constants.ts';
import { isInActiveCallView } from '../queries.ts';
import { ui } from '../state.ts';
import { makeEntry } from './entry.ts';
import { choosePrimary } from './primary.ts';

function isVisible({ conferenceMaster, state }: CallV2): boolean {
  return !conferenceMaster && state !== CALL_STATE.TERMINATING && state !== CALL_STATE.FAILED;
}

let turns = 0;

/** Follows the model's whole list, so that a lost event leaves nothing behind. Tells whether anything changed. */
export function rebuildList(newCall: CallV2 | null): boolean {
  const { entries } = ui;
  const significant = isInActiveCallView();
  const visible = CALLS.currentCalls.filter(isVisible);
  const kept = entries.filter(({ callV2 }) => visible.includes(callV2));
  let hasChanged = kept.length !== entries.length;
  // In place, as screens hold a reference to the list.
  entries.splice(0, entries.length, ...kept);

  for (const call of visible) {
    const entry = kept.find(({ callV2 }) => callV2 === call);
    if (!entry) entries.push(makeEntry(call));
    if (!entry || entry.update(significant)) hasChanged = true;
  }
  const before = ui.primary;
  if (before) before.lastInFront = ++turns;
  ui.primary = choosePrimary(entries, before, newCall);
  return hasChanged || ui.primary !== before;
}
