import { send } from '../../core/bus.ts';
import { kivo } from '../../core/kivo.ts';
import { IS_DESKTOP_CLIENT } from '../../core/platform.ts';
import { holdoff } from '../../core/utils/holdoff.ts';
import { WSP } from './index.ts';

/**
 * How long the link may be away before anybody is told, in ms. The third attempt begins after ten seconds, and
 * has time to log in.
 */
const PATIENCE = 13_000;

const loss = new holdoff(() => {
  // In the background, a phone's app gives up its link. When the user is back, it gets the same time to connect.
  if (kivo.backgrounded && !IS_DESKTOP_CLIENT) return;
  send('wspConnectionLost', { action: 'closeDavavaMeet' });
});

/** Watches the link. When it stays away, the bus is told, and what depends on the session ends. */
export function followLink(): void {
  if (WSP.isLoggedIn()) loss.cancel();
  else loss.delay(PATIENCE);
}
