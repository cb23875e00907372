import { unasked } from '../core/input/late-press.ts';
import { kivo } from '../core/kivo.ts';
import { Locale } from '../core/locale.ts';
import { DialogUtils } from '../widgets/dialogs/dialog-utils.ts';

/** The key in the session storage by which the page knows after a restart that the user has been told. */
const TOLD = 'databaseFull';

/** Says that the database has failed for good, closed under the app. The notice's button restarts. */
export function showDatabaseError(): void {
  unasked();
  DialogUtils.showToast(Locale.S.DatabaseError, Locale.S.DatabaseErrorTitle, {
    onClose: () => kivo.app.restart(),
  });
}

/** Says that the disk is full. No restart makes room: after the first one, the app works on with what the server has. */
export function showDatabaseFull(): void {
  if (sessionStorage.getItem(TOLD)) return;
  sessionStorage.setItem(TOLD, 'true');
  showDatabaseError();
}
