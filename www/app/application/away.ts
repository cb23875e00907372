import { throttle } from 'es-toolkit';
import { SERVICES } from '../server/services/index.ts';
import { WSP } from '../server/socket/index.ts';
import { user } from '../server/user/state.ts';
import { LOG } from '../core/log.ts';
import { reportException } from '../core/namespace.ts';
import { PSP } from '../softphone/index.ts';
import { msSince } from '../core/utils/waiting.ts';

/** The least time between two checks, in ms, however often the user touches the app. */
const SPACING = 10_000;

/**
 * The same for the softphone's line, in ms. When a call rings or the session is back, the softphone looks by itself.
 */
const LINE_SPACING = 600_000;

let lastCheck = 0;

const lookForLine = throttle(() => void PSP.lookForLine(), LINE_SPACING, { edges: ['leading'] });

/** The user is here: colleagues see it, and the session with the server and the softphone's line are wanted. */
export function checkIfStillAway(): void {
  if (msSince(lastCheck) <= SPACING) return;
  lastCheck = Date.now();
  LOG.d('App', 'checkIfStillAway called');
  if (user.presence?.notification?.imState === 'Away') SERVICES.setImStatus('Idle').catch(reportException);
  WSP.reconnect();
  lookForLine();
}
