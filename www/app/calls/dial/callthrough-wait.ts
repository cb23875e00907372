import { Locale } from '../../core/locale.ts';
import { LOG } from '../../core/log.ts';
import { codes } from '../../server/socket/codes.ts';
import { WSP } from '../../server/socket/index.ts';
import { DialogUtils } from '../../widgets/dialogs/dialog-utils.ts';
import { SpinnerDialog } from '../../widgets/dialogs/dialogs.ts';
import { TAG } from './constants.ts';
import { dialNative } from './native-phone.ts';

// The wait for the server to name the number by which the phone dials in.

const LONGEST_MS = 30_000;

let wait: { spinner: SpinnerDialog; timer: ReturnType<typeof setTimeout>; signal: AbortSignal } | undefined;

/** Shows that the call is under way. Once the signal is aborted no number is dialled, even if it comes later. */
export function awaitCallthrough(signal: AbortSignal): void {
  cancelCallthroughCall();
  const spinner = new SpinnerDialog(Locale.S.Callthrough, Locale.S.CallthroughInProgress);
  const timer = setTimeout(giveUp, LONGEST_MS);
  wait = { spinner, timer, signal };
  signal.addEventListener('abort', () => {
    clearTimeout(timer);
    spinner.dismiss();
  });
}

function giveUp(): void {
  LOG.w(TAG, 'callthroughTimer() expired!');
  wait!.spinner.dismiss();
  // Without a network, the request leaves later. Nobody wants the call any more then.
  wait!.signal = AbortSignal.abort();
  const { NoServerConn, CallthroughServerErrorRequestTimedOut, CallError, Callthrough } = Locale.S;
  const text = WSP.getStatus() === codes.WSP_Success ? CallthroughServerErrorRequestTimedOut : NoServerConn;
  DialogUtils.showToast(text, `${CallError}: ${Callthrough}`);
}

export function makeCallthroughCall(dialInNumber?: string): void {
  const isDropped = wait?.signal.aborted;
  cancelCallthroughCall();
  if (dialInNumber && !isDropped) dialNative(dialInNumber);
}

export function cancelCallthroughCall(): void {
  clearTimeout(wait?.timer);
  wait?.spinner.dismiss();
  wait = undefined;
}
