import { get as getSetting } from '../core/settings/lookup.ts';
import { PUSH_HANDLER } from '../cloud/push/index.ts';
import { CALLS } from '../calls/index.ts';
import { LOG } from '../core/log.ts';
import { reportException } from '../core/namespace.ts';
import { slots } from '../core/slots.ts';
import { isMinServer } from '../server/settings/versions/compare.ts';
import type { App } from './app.ts';
import { PSP_PLUGIN } from '../softphone/native/plugin.ts';

/** Call states in which the user still has to do with the call: ringing, answering and active. */
const LIVE = [1, 2, 4];

/** How long the call may take to show up after the softphone runs, in ms. */
const CALL_ARRIVES = 1000;

/** Android starts the app for a push too, and then nobody may be looking at it. */
export function followPushStart(app: App): void {
  // An unknown server is taken for a new one until it tells.
  app.androidPushSupportedServer = !getSetting('currentServerVersion') || isMinServer('9.0');
  wakeForRegistration().catch(reportException);
  wakeForCall().catch(reportException);
}

async function wakeForRegistration(): Promise<void> {
  if (!(await slots.PLATFORM_PLUGIN?.isLaunchedForSipPushEvent())) return;
  LOG.i('App', ' handleSipWakeUpPushEvent application ');
  await PSP_PLUGIN.handleSipWakeUpPushEvent();
}

async function wakeForCall(): Promise<void> {
  if (!(await slots.PLATFORM_PLUGIN?.isLaunchedForCallPushEvent())) return;
  PUSH_HANDLER.registerPspToPush(true);
  try {
    await PSP_PLUGIN.handleCallPushEvent();
    setTimeout(lockWithoutCall, CALL_ARRIVES);
  } finally {
    LOG.i('App', ' No longer in launched by incoming Push call mode ');
    slots.PLATFORM_PLUGIN?.resetLaunchForCallPush();
  }
}

/** Locks the screen again if there is no call: the caller may have given up before the app was there. */
function lockWithoutCall(): void {
  const calls = CALLS.currentCalls ?? [];
  if (calls.some(({ pspCall, state }) => pspCall && LIVE.includes(state))) return;
  LOG.i('App', ' No PSP Call found , lock the phone screen now');
  slots.PLATFORM_PLUGIN?.overrideLockScreen(false);
}
