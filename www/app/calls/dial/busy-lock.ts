import { Locale } from '../../core/locale.ts';
import { LOG } from '../../core/log.ts';
import { DialogUtils } from '../../widgets/dialogs/dialog-utils.ts';
import { TAG } from './constants.ts';

// One dial is decided at a time.

const LONGEST_MS = 35_000;
/** After this time, the user reads that a call is being made. */
const NOTICED_MS = 700;

let release: (() => void) | undefined;

export function isBusy(): boolean {
  return release !== undefined;
}

/** Returns what frees the lock. It does nothing once another dial has the lock. */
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
