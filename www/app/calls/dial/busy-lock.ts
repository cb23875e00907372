import { Locale } from '../../core/locale.ts';
import { LOG } from '../../core/log.ts';
import { DialogUtils } from '../../widgets/dialogs/dialog-utils.ts';
import { TAG } from './constants.ts';

// One dial is decided at a time.

const LONGEST_MS = 35_000;
/** A decision that takes longer says that something is going on. */
const NOTICED_MS = 700;

let release: (() => void) | undefined;

export function isBusy(): boolean {
  return release !== undefined;
}

/** Gives what frees it, unless another dial holds it by then. */
export function takeBusyLock(): () => void {
  let dismiss: (() => void) | undefined;
  const notice = setTimeout(() => {
    dismiss = DialogUtils.extendedDismissToast(Locale.S.PSPDialing, null, LONGEST_MS - NOTICED_MS);
  }, NOTICED_MS);
  const limit = setTimeout(() => {
    LOG.w(TAG, 'makePhoneCall() the busy lock was released by the time-out');
    releaseOwn();
  }, LONGEST_MS);
  const releaseOwn = () => {
    if (release !== releaseOwn) return;
    release = undefined;
    clearTimeout(notice);
    clearTimeout(limit);
    dismiss?.();
  };
  return (release = releaseOwn);
}

export function releaseBusyLock(): void {
  release?.();
}
