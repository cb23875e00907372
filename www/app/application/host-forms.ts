import { PHONE_UI } from '../calls/dial/phone-ui.ts';
import type { DialOptions } from '../calls/dial/constants.ts';
import type { Callee } from '../calls/dial/dialer.ts';
import { DialogUtils } from '../widgets/dialogs/dialog-utils.ts';

type ToastOptions = NonNullable<Parameters<typeof DialogUtils.showToast>[2]>;

/** The models whose operations hosts call with a place for each wish, where the app's own code names them. */
export const hostForms = {
  PHONE_UI: over(PHONE_UI, {
    makePhoneCall(
      number?: string | null,
      contact?: Callee,
      forcePrompt?: boolean,
      type?: number,
      softphoneOnly?: boolean,
      options?: DialOptions | null,
      preselected?: DialOptions['preselected'],
    ): void {
      const wishes = { forcePrompt, type, softphoneOnly, preselected };
      PHONE_UI.makePhoneCall(number, contact, { ...options, ...wishes });
    },
  }),
  DialogUtils: over(DialogUtils, {
    showToast(
      message?: string,
      title?: string,
      tone?: string | null,
      onClose?: (() => void) | null,
      options?: ToastOptions | null,
      tags?: ToastOptions['tags'],
    ) {
      return DialogUtils.showToast(message, title, { ...options, tone, onClose, tags });
    },
  }),
};

/**
 * The model with operations of its own in place of some. All else is read from the model, also what is put into it
 * later.
 */
function over<Model extends object, Own extends object>(
  model: Model,
  own: Own,
): Omit<Model, keyof Own> & Own {
  return Object.assign(Object.create(model), own);
}
