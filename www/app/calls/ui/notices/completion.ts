import { kivo } from '../../../core/kivo.ts';
import { Locale } from '../../../core/locale.ts';
import { LOG } from '../../../core/log.ts';
import { alt } from '../../../core/tracing/usage-metrics.ts';
import { isTelephonyOnlyMode } from '../../../server/user/rights.ts';
import { autoDismissToast } from '../../../widgets/notices/notices.ts';
import { showToast, twoButtonToast } from '../../../widgets/dialogs/ok-dialogs.ts';
import { PHONE } from '../../dial/phone.ts';
import type { CallModelEvent } from '../../model/events.ts';
import type { PspCall } from '../../model/psp-call.ts';
import { TAG } from '../constants.ts';
import { ui } from '../state.ts';

/** A call has left the screen without ending: says where it went. */
export function tellCompletion({ callTransferred, isHandOff, isIdle }: CallModelEvent): void {
  const { CallHandoffCompleteTO, CallHandoffComplete, CallTransferComplete } = Locale.S;
  if (isHandOff) {
    const movedTo = `${CallHandoffCompleteTO} ${ui.handOffLabel}`;
    autoDismissToast(isTelephonyOnlyMode() ? movedTo : CallHandoffComplete);
  } else if (callTransferred) {
    if (!isIdle) kivo.logCheckpoint(alt.checkpoint.TransferExecuted);
    autoDismissToast(CallTransferComplete);
  }
}

/** Android ends a softphone's call by itself when it takes it for an emergency call, or can't place it. */
export function checkEndedSoftphoneCall({ properties, displayNumber }: PspCall): void {
  const { E911WarningAndroid, E911WarningHeader, NoZam, Cancel, UnknownFail, CallError } = Locale.S;
  if (properties?.Integer === '911') {
    LOG.e(TAG, 'The system has ended the call: it is likely an emergency call');
    const dial = () => {
      LOG.i(TAG, "The emergency call goes to the phone's own dialler");
      PHONE.dialNative(displayNumber);
    };
    twoButtonToast(`${displayNumber}\n\n${E911WarningAndroid}`, E911WarningHeader, NoZam, Cancel, dial);
  } else if (properties?.Integer === '-486') {
    LOG.e(TAG, 'The system has refused the call');
    showToast(UnknownFail, CallError);
  }
}
