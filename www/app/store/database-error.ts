import { kivo } from '../core/kivo.ts';
import { Locale } from '../core/locale.ts';
import { DialogUtils } from '../widgets/dialogs/dialog-utils.ts';

/** In the window's storage, so that the page after the restart knows. */
const TOLD = 'databaseFull';

/** The database has failed for good, closed under the app. The notice's button restarts. */
export function showDatabaseError(): void {
  DialogUtils.showToast(Locale.S.DatabaseError, Locale.S.DatabaseErrorTitle, {
    onClose: () => kivo.app.restart(),
  });
}

/** No restart makes room on the disk: after the first one, the app works on with what the server has. */
export function showDatabaseFull(): void {
  if (sessionStorage.getItem(TOLD)) return;
  sessionStorage.setItem(TOLD, 'true');
  showDatabaseError();
}
