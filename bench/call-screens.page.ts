import { openApp } from './open-app.page.ts';
import { CALLS } from '../www/app/calls/index.ts';
import { CallV2 } from '../www/app/calls/model/call.ts';
import { broadcastCallEvent } from '../www/app/calls/model/events.ts';
import { createDiv } from '../www/app/core/dom/elements.ts';
import { pause } from '../www/app/core/utils/waiting.ts';
import { View } from '../www/app/core/view/view.ts';

const opened = openApp();

/** The time from the model's event until the caller's number is on the screen, in ms. */
async function ring(): Promise<number> {
  await opened;
  const number = String(Date.now());
  const call = Object.assign(new CallV2(), { state: CALLS.CALL_STATE.RINGING, displayNumber: number });
  const start = performance.now();
  Object.assign(CALLS, { currentCalls: [call] });
  broadcastCallEvent('newCall', call);
  while (document.querySelector<HTMLElement>('.inbound-number')?.innerText !== number) await pause(0);
  const took = performance.now() - start;
  Object.assign(CALLS, { currentCalls: [] });
  broadcastCallEvent('callCleared', call);
  await pause(0);
  return took;
}

/** The time until a key appears in a field that already has this many digits, in ms. */
function pressKey(digits: number): number {
  const view = View.loadView(
    'phonekeypad',
    { dtmf: true, number: '1'.repeat(digits) },
    createDiv(document.body),
  );
  const start = performance.now();
  view.container.querySelector<HTMLElement>('.kpd-key')!.click();
  const took = performance.now() - start;
  if (view.container.querySelectorAll('.kpd-digit').length !== digits + 1)
    throw new Error('The key is missing');
  view.unload();
  return took;
}

export const stage = { ring, pressKey };
Object.assign(globalThis, { stage });
