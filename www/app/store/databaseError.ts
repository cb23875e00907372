import { Locale } from '../core/locale.ts';
import { neighbours } from '../neighbours.ts';

/** The database has failed for good: closed under the app, or without room on the disk. The notice's button restarts. */
export function showDatabaseError(): void {
  const { DialogUtils, restart } = neighbours;
  DialogUtils?.showToast(Locale.S.DatabaseError, Locale.S.DatabaseErrorTitle, null, () => restart?.());
}
