import { send } from '../../core/bus.ts';
import { kivo } from '../../core/kivo.ts';
import { IS_DESKTOP_CLIENT } from '../../core/platform.ts';
import { holdoff } from '../../core/utils/holdoff.ts';
import { WSP } from './index.ts';
import { BLINK } from './reconnecting.ts';

let isLost = false;

/** Whether the link has been down for so long that the app counts on it no more. Most cuts are over at once. */
export const isLinkLost = (): boolean => isLost;

const loss = new holdoff(() => {
  // In the background, a phone's app closes its link. Back in the foreground, it gets the same time to reconnect.
  if (kivo.backgrounded && !IS_DESKTOP_CLIENT) return;
  isLost = true;
  send('wspConnectionLost', { action: 'closeDavavaMeet' });
});

/** Watches the link. If it stays down, a message on the bus ends what depends on the session. */
export function followLink(): void {
  if (!WSP.isLoggedIn()) return loss.delay(BLINK);
  isLost = false;
  loss.cancel();
}
