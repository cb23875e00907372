import { kivo } from '../core/kivo.ts';
import { Locale } from '../core/locale.ts';
import { DialogUtils } from '../widgets/dialogs/dialog-utils.ts';

/** The database has failed for good: closed under the app, or without room on the disk. The notice's button restarts. */
export function showDatabaseError(): void {
  DialogUtils.showToast(Locale.S.DatabaseError, Locale.S.DatabaseErrorTitle, null, () => kivo.app.restart());
}
