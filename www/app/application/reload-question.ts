import { holdsCall } from '../calls/last-call.ts';
import { WZ_CHAT_VIEW } from '../views/chat/cloud/host/index.ts';

/** A browser's user may reload or close the page without a thought of what ends with it. The host takes the question off. */
export function askBeforeReload(): void {
  window.onbeforeunload = (event) => {
    if (holdsCall() || WZ_CHAT_VIEW.holdsFiles()) event.preventDefault();
  };
}
