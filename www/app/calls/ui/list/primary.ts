import { CALL_STATE } from '../../model/constants.ts';

/** What decides whether a call comes to the front. */
interface Contender {
  readonly callV2: { readonly state: number; readonly pspCall: unknown };
}

export const isRinging = ({ state }: { state: number }): boolean => state === CALL_STATE.RINGING;

export function isDialling({ state }: { state: number }): boolean {
  return state === CALL_STATE.CALLING || state === CALL_STATE.CONNECTING;
}

/** Or is about to: nothing more can be done with it. */
export function hasEnded({ state }: { state: number }): boolean {
  const { IDLE, TERMINATING, FAILED } = CALL_STATE;
  return ([IDLE, TERMINATING, FAILED] as number[]).includes(state);
}

const isAlerting = (call: { state: number }) => isRinging(call) || isDialling(call);

/** The call in front stays there until a younger one has a better claim. Older ones have had their turn. */
export function choosePrimary<Entry extends Contender>(
  entries: readonly Entry[],
  current: Entry | null,
  newCall?: Entry['callV2'] | null,
): Entry | null {
  const start = current ? entries.indexOf(current) : 0;
  let candidate = entries[start];
  if (!candidate) return null;
  for (const entry of entries.slice(start + 1)) {
    if (outranks(entry.callV2, candidate.callV2, entry.callV2 === newCall)) candidate = entry;
  }
  return candidate;
}

function outranks(younger: Contender['callV2'], older: Contender['callV2'], isNew: boolean): boolean {
  if (!isAlerting(younger)) return isNew && !isAlerting(older);
  if (!isAlerting(older)) return true;
  const [isYoungerHere, isOlderHere] = [Boolean(younger.pspCall), Boolean(older.pspCall)];
  if (isRinging(younger) === isRinging(older)) return isYoungerHere;
  return isRinging(younger) ? isYoungerHere || !isOlderHere : isYoungerHere && !isOlderHere;
}
