import { holdsCall } from '../calls/last-call.ts';
import { WZ_CHAT_VIEW } from '../views/chat/cloud/host/index.ts';

/**
 * Has a browser ask its user before a reload or a closed tab ends something. When the app itself loads the page anew,
 * its host takes the question off.
 */
export function askBeforeReload(): void {
  window.onbeforeunload = (event) => {
    if (holdsCall() || WZ_CHAT_VIEW.holdsFiles()) event.preventDefault();
  };
}
