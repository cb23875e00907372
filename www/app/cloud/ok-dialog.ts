import { Locale } from '../core/locale.ts';
import { dialogBase } from '../widgets/dialogs/dialog-base.ts';

/** Shows a text in a dialog with an OK button. */
export function showOkDialog(title: string, text: string): dialogBase {
  const dialog = new dialogBase(title, 1, text);
  dialog.cancelButton = dialog.addDefaultButton(Locale.S.OK);
  return dialog;
}
