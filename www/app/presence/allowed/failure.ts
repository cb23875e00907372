import { Locale } from '../../core/locale.ts';
import { LOG } from '../../core/log.ts';
import { stringifyError } from '../../core/utils/records.ts';
import { refusalIn } from '../../server/errors.ts';
import { DialogUtils } from '../../widgets/dialogs/dialog-utils.ts';

export const TAG = 'Presence Privacy';

/** The server's code for a refusal. Callers show a text of their own for it. */
export const REFUSED = 400;

/** Tells the user of any failure but a refusal, and fails with the server's `{code, message}` where it gave one. */
export function explainFailure(failure: unknown): never {
  const said = refusalIn(failure);
  LOG.e(TAG, `Error from server: ${said ? `${said.code} ${said.message}` : stringifyError(failure)}`);
  if (said?.code !== REFUSED) DialogUtils.autoDismissToast(Locale.S.PresencePrivacyServerError);
  throw said ?? failure;
}
