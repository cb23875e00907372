import { Locale } from '../../core/locale.ts';
import { nullFunc } from '../../core/namespace.ts';
import { CALL_UI } from '../../calls/ui/index.ts';
import { ModalDialog } from '../../widgets/dialogs/modal-dialog.ts';

let open: ModalDialog | undefined;

/** Settles once the user has set the new password that the server demands; at once if it demands none. */
export async function passwordIsSettled(): Promise<void> {
  await open?.dismissed().catch(nullFunc);
}

/** The server demands a new password, so this dialog can't be dismissed. */
export function openUpdatePasswordDialog(): void {
  if (open) return;
  const { ChangePassword, HintMessageResetPassword } = Locale.S;
  const dialog = new ModalDialog(ChangePassword, {
    disableBackDrop: true,
    hideCloseBtn: true,
    middleTitle: true,
  });
  open = dialog;
  void dialog
    .dismissed()
    .catch(nullFunc)
    .then(() => {
      open = undefined;
      CALL_UI.doCancelPendingFeature();
    });
  const done = () => dialog.dismiss(true);
  dialog.loadView('changePassword', {
    hideCancelBtn: true,
    headingMessage: HintMessageResetPassword,
    done,
  });
  // A page that failed to open would otherwise block the app for good.
  if (!dialog.controls.content.hasChildNodes()) done();
}
