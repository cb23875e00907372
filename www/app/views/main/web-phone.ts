import { build } from '../../core/build.ts';
import { LOG } from '../../core/log.ts';
import { tryCall } from '../../core/namespace.ts';
import { CALLS } from '../../calls/index.ts';

/** A softphone that the browser's page itself may bring. */
interface WebPhonePage {
  user_WebPhone?: {
    isCallActive(): boolean;
    isRinging(): boolean;
    HangUp(): void;
    myStopSound(): void;
  };
  webPhone_Error?: number;
}

/** Values of `webPhone_Error`. */
const NONE = 0;
const SESSION_LOST = 3;

const page = globalThis as WebPhonePage;

/** Stops the softphone that the page has brought. Without the session nobody could end its calls. */
export function stopWebPhone(): void {
  const phone = page.user_WebPhone;
  if (!build.browser || !phone || page.webPhone_Error !== NONE) return;
  LOG.i('WebRTC', 'The session is lost: calls end');
  page.webPhone_Error = SESSION_LOST;
  CALLS.clearCtiCalls();
  tryCall(() => {
    if (phone.isCallActive() || phone.isRinging()) phone.HangUp();
    else phone.myStopSound();
  });
}

export function releaseWebPhone(): void {
  if (!build.browser || !page.user_WebPhone || page.webPhone_Error !== SESSION_LOST) return;
  LOG.i('WebRTC', 'The session is back');
  page.webPhone_Error = NONE;
}
