import { throttle } from 'es-toolkit';
import { SERVICES } from '../server/services/index.ts';
import { WSP } from '../server/socket/index.ts';
import { user } from '../server/user/state.ts';
import { LOG } from '../core/log.ts';
import { reportException } from '../core/namespace.ts';
import { PSP } from '../softphone/index.ts';
import { msSince } from '../core/utils/waiting.ts';
import { isLineOnline } from '../presence/own.ts';

/** The least time between two checks, in ms, however often the user touches the app. */
const SPACING = 10_000;

/** The same for the softphone's line while it is online, in ms: another device has it then. */
const LINE_SPACING = 600_000;

let lastCheck = 0;

const lookForLine = throttle(() => void PSP.lookForLine(), LINE_SPACING, { edges: ['leading'] });

/**
 * Call this at the user's input. Colleagues see them as present again, and the session and the softphone's line are
 * checked.
 */
export function checkIfStillAway(): void {
  if (msSince(lastCheck) <= SPACING) return;
  lastCheck = Date.now();
  LOG.d('App', 'checkIfStillAway called');
  if (user.presence?.notification?.imState === 'Away') SERVICES.setImStatus('Idle').catch(reportException);
  WSP.reconnect();
  if (isLineOnline()) lookForLine();
  else void PSP.lookForLine();
}
