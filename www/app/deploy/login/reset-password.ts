import { qd$ } from '../../core/bridge/promises.ts';
import { build } from '../../core/build.ts';
import { Deferred } from '../../core/deferred.ts';
import { Locale } from '../../core/locale.ts';
import { LOG } from '../../core/log.ts';
import { convertUPN } from '../../server/basic-auth.ts';
import { COMMS } from '../../server/http/index.ts';
import { DialogUtils } from '../../widgets/dialogs/dialog-utils.ts';
import { hostIn } from './manual-login.ts';

/** Offers the user a mail with a link for a new password. */
export async function offerPasswordReset(user: string, server: string): Promise<void> {
  const { ConfirmResetPassword, Dravix, ResetPasswordSuccess, ResetPasswordFailure, LoginError } = Locale.S;
  const answer = new Deferred();
  DialogUtils.confirmationToast(ConfirmResetPassword, Dravix, answer);
  try {
    await answer.promise;
  } catch {
    return;
  }
  if (build.browser && !(await qd$.getNetworkStatus())) {
    DialogUtils.autoDismissToast(Locale.S.NoConnection);
    return;
  }
  try {
    await COMMS.passReset(convertUPN(user), hostIn(server));
    DialogUtils.showToast(ResetPasswordSuccess, Dravix);
  } catch (reply) {
    LOG.e('Reset Password Failure', faultIn(String(reply)));
    DialogUtils.showToast(ResetPasswordFailure, LoginError);
  }
}

const faultIn = (reply: string): string => /<faultstring[^>]*>([^<]*)/.exec(reply)?.[1] ?? 'no answer';
