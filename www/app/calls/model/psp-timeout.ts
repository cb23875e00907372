import { LOG } from '../../core/log.ts';
import { CALL_UI } from '../ui/index.ts';
import { USER } from '../../server/user/index.ts';
import type { CallV2 } from './call.ts';
import { CALL_STATE, TAG } from './constants.ts';
import type { CtiSession } from './cti-session.ts';

const RING_ON_MS = 60_000;

/** Declines a softphone call that still rings a minute after another phone has answered. */
export function setPspCallTimeout(call: CallV2, answered?: CtiSession): void {
  const isRinging = () => call.pspCall?.callState === CALL_STATE.RINGING;
  const isOnSoftphone = answered?.destinations.some((each) => each === USER.activeSipPhoneDest);
  if (!isRinging() || call.pspCallTimeout || isOnSoftphone) return;
  LOG.d(TAG, "setPspCallTimeout() the call wasn't answered on the SIP softphone. Setting PSP call timeout.");
  call.pspCallTimeout = setTimeout(() => {
    if (!isRinging()) return;
    LOG.w(
      TAG,
      "setPspCallTimeout() The PSP call of an elsewhere established CTI call wasn't cleared. Terminating it ourselves.",
    );
    CALL_UI.doDeclineCall(call, null, true);
  }, RING_ON_MS);
}

export function clearPspCallTimeout(call: CallV2): void {
  clearTimeout(call.pspCallTimeout);
  delete call.pspCallTimeout;
}
