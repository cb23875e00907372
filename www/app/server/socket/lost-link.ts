import { send } from '../../core/bus.ts';
import { kivo } from '../../core/kivo.ts';
import { IS_DESKTOP_CLIENT } from '../../core/platform.ts';
import { holdoff } from '../../core/utils/holdoff.ts';
import { WSP } from './index.ts';
import { BLINK } from './reconnecting.ts';

const loss = new holdoff(() => {
  // In the background, a phone's app gives up its link. When the user is back, it gets the same time to connect.
  if (kivo.backgrounded && !IS_DESKTOP_CLIENT) return;
  send('wspConnectionLost', { action: 'closeDavavaMeet' });
});

/** Watches the link. When it stays away, the bus is told, and what depends on the session ends. */
export function followLink(): void {
  if (WSP.isLoggedIn()) loss.cancel();
  else loss.delay(BLINK);
}
