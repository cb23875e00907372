import { openApp } from './open-app.page.ts';
import { CALLS } from '../www/app/calls/index.ts';
import { CallV2 } from '../www/app/calls/model/call.ts';
import { broadcastCallEvent } from '../www/app/calls/model/events.ts';
import { build } from '../www/app/core/build.ts';
import { kivo } from '../www/app/core/kivo.ts';
import { settings } from '../www/app/core/settings/tree.ts';
import { slots, type Floater } from '../www/app/core/slots.ts';
import { pause } from '../www/app/core/utils/waiting.ts';

/** The last call of each of the floater's functions, and when it was made. */
const told = new Map<string | symbol, number>();

const opened = openApp(() => {
  Object.assign(build, { win10: true });
  kivo.app.launchedWithoutServer = true;
  settings.to_flag = true;
  slots.FLOATER = new Proxy({} as Floater, {
    get: (_, name) => () => void told.set(name, performance.now()),
  });
});

let numbers = 2000;
const newCall = (state: number, more = {}) =>
  Object.assign(new CallV2(), { state, displayNumber: String(numbers++), ...more });

/** The time from the model's event until `isThere`, in ms. The calls are then ended. */
async function show(calls: CallV2[], isThere: () => boolean): Promise<number> {
  await opened;
  told.clear();
  const start = performance.now();
  Object.assign(CALLS, { currentCalls: calls });
  broadcastCallEvent('newCall', calls[0]!);
  while (!isThere()) await pause(0);
  const took = performance.now() - start;
  Object.assign(CALLS, { currentCalls: [] });
  broadcastCallEvent('callCleared', calls[0]!);
  while (!told.has('reset')) await pause(0);
  return took;
}

const ring = () => show([newCall(CALLS.CALL_STATE.RINGING)], () => told.has('showIncoming'));

function talk(count: number, people: number): Promise<number> {
  const confParticipants = Array.from({ length: people }, () => newCall(CALLS.CALL_STATE.ACTIVE));
  const more = { timeActive: Date.now(), isConferenceCall: people > 0, confParticipants };
  const calls = Array.from({ length: count }, () => newCall(CALLS.CALL_STATE.ACTIVE, more));
  const rows = () => [...document.querySelectorAll<HTMLElement>('.call-list li')];
  return show(calls, () => rows().length >= count + people && rows()[0]!.offsetHeight >= 0);
}

/** Fails if a call's clock still runs after the last call. */
async function spendDay(calls: number): Promise<void> {
  for (let left = calls; left > 0; left--) await talk(1, 0);
  await pause(1100);
  if ([...document.querySelectorAll('.call-timer')].some(({ textContent }) => textContent)) {
    throw new Error('A timer still runs');
  }
}

export const stage = { ring, talk, spendDay };
Object.assign(globalThis, { stage });
