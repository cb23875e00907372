import { Locale } from '../../core/locale.ts';
import { format } from '../../core/namespace.ts';
import { isEmergencyNumber } from '../../calls/dial/emergency.ts';
import { USER } from '../../server/user/index.ts';
import { DialogUtils } from '../../widgets/dialogs/dialog-utils.ts';
import type { CallOptions, Referral } from '../sip/types.ts';
import { optionsFor } from './control.ts';

/** Colleagues are connected unasked. Any other number may cost the user money, or call for help. */
export async function allowReferral(referral: Referral): Promise<CallOptions | undefined> {
  const isAllowed = isExtension(referral.to) || (await ask(referral));
  return isAllowed ? optionsFor(referral.to) : undefined;
}

function isExtension(number: string): boolean {
  const isShort = /^\d+$/.test(number) && number.length <= Number(USER.account.extensionLength);
  return isShort && !isEmergencyNumber(number);
}

/** The question goes with the call. */
function ask({ to, from, callOver }: Referral): Promise<boolean> {
  const { ReferralQuestion, TransferCall, Call, Cancel } = Locale.S;
  return new Promise((resolve) => {
    const answer = (isAllowed: boolean) => () => resolve(isAllowed);
    const question = format(ReferralQuestion, from, to);
    const dialog = DialogUtils.twoButtonToast(
      question,
      TransferCall,
      Call,
      Cancel,
      answer(true),
      answer(false),
    );
    dialog.onAutoDismiss = answer(false);
    callOver.addEventListener('abort', () => dialog.dismiss(true));
  });
}
