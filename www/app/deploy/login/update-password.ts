import { Locale } from '../../core/locale.ts';
import { nullFunc } from '../../core/namespace.ts';
import { CALL_UI } from '../../calls/ui/index.ts';
import { ModalDialog } from '../../widgets/dialogs/modal-dialog.ts';

let open: ModalDialog | undefined;

/** Ends once the server has the password that it has demanded; at once where it demands none. */
export async function passwordIsSettled(): Promise<void> {
  await open?.dismissed().catch(nullFunc);
}

/** The server wants another password before the user goes on: there is no way round this dialog. */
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
  // A page that failed would keep the user here for good.
  if (!dialog.controls.content.hasChildNodes()) done();
}
