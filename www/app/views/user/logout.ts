import { build } from '../../core/build.ts';
import { Locale } from '../../core/locale.ts';
import { reportException } from '../../core/namespace.ts';
import { TimedOut, within } from '../../core/utils/waiting.ts';
import { mayLeave } from '../../server/leaving.ts';
import { PSP } from '../../softphone/index.ts';
import { dialogBase } from '../../widgets/dialogs/dialog-base.ts';
import { showToast } from '../../widgets/dialogs/ok-dialogs.ts';

/** In ms. */
const PATIENCE = 5000;
/** Answers of a gateway that has no server behind it. */
const GATEWAY_ERRORS = [502, 503, 504];

export function confirmLogout(goOn: () => void): void {
  const { Logout, LogoutConfirmation, Yes } = Locale.S;
  const dialog = new dialogBase(Logout, 2, LogoutConfirmation);
  dialog.addCancelButton();
  dialog.addButton(Yes, null, goOn, false, true);
}

/** Leaves the account, unless the user stays for what is unsent. The dialog takes all input until the app restarts. */
export async function leaveBehind(dialog: dialogBase, leave: () => unknown): Promise<void> {
  try {
    if (build.browser && !(await canLoadPage())) {
      dialog.dismiss();
      return void showToast(Locale.S.NoInternetLogoutErrorText, Locale.S.NetworkError);
    }
    if (!(await mayLeave())) return dialog.dismiss();
    // The calls end with the session, so the other sides are told before.
    for (const call of Object.values(PSP.getAllCalls())) call.hangup();
    await leave();
  } catch (error) {
    reportException(error);
    dialog.dismiss();
    showToast(Locale.S.UnexpectedError, Locale.S.DravixError);
  }
}

/**
 * Whether the login page can be loaded. Without a network, the browser would show its own error in its place. Only that
 * keeps the user here: a sign-in that has the page behind it, an error or a slow server do not.
 */
function canLoadPage(): Promise<boolean> {
  const page = fetch(location.href, { cache: 'no-store', redirect: 'manual' });
  return within(PATIENCE, page).then(
    ({ status }) => !GATEWAY_ERRORS.includes(status),
    (failure) => failure instanceof TimedOut,
  );
}
