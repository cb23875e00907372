import { Locale } from '../core/locale.ts';
import { dialogBase } from '../widgets/dialogs/dialog-base.ts';

/** A dialog that only wants to be read. */
export function showNotice(title: string, text: string): void {
  const dialog = new dialogBase(title, 1, text);
  dialog.cancelButton = dialog.addDefaultButton(Locale.S.OK);
}
