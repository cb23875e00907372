import { kivo } from '../core/kivo.ts';
import { IS_DESKTOP_CLIENT } from '../core/platform.ts';
import { holdoff } from '../core/utils/holdoff.ts';
import { WSP } from '../server/socket/index.ts';
import { getUserLogin } from '../server/user/login.ts';
import { known } from './known.ts';
import { showAsUnknown } from './unknown.ts';

/** In ms. A link that is soon back changes nothing. */
const PATIENCE = 10_000;

const loss = new holdoff(() => {
  // A phone's app gives up its link in the background. When the user is back, it has a moment to find it again.
  if (kivo.backgrounded && !IS_DESKTOP_CLIENT) return;
  showAsUnknown([...known.keys()].filter((login) => login !== getUserLogin()));
});

/**
 * Without a link nobody tells who has left or is on the phone: what the server said last would soon be untrue. The next
 * link brings everybody's presence anew.
 */
export function followLink(): void {
  if (WSP.isLoggedIn()) loss.cancel();
  else loss.delay(PATIENCE);
}
