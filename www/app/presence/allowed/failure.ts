import { Locale } from '../../core/locale.ts';
import { LOG } from '../../core/log.ts';
import { stringifyError } from '../../core/utils/records.ts';
import type { HttpFailure, ServerError } from '../../server/errors.ts';
import { DialogUtils } from '../../widgets/dialogs/dialog-utils.ts';

export const TAG = 'Presence Privacy';

/** The server says no. Callers have their own words for that. */
export const REFUSED = 400;

/** Tells the user of any failure but a refusal, and fails with the server's `{code, message}` where it gave one. */
export function explainFailure(failure: unknown): never {
  const said = bodyOf(failure);
  LOG.e(TAG, `Error from server: ${said ? `${said.code} ${said.message}` : stringifyError(failure)}`);
  if (said?.code !== REFUSED) DialogUtils.autoDismissToast(Locale.S.PresencePrivacyServerError);
  throw said ?? failure;
}

function bodyOf(failure: unknown): { code?: number; message?: string } | undefined {
  try {
    const body = JSON.parse((failure as ServerError<HttpFailure>).data!.body);
    return typeof body === 'object' && body ? body : undefined;
  } catch {
    return undefined;
  }
}
