import { Locale } from '../../core/locale.ts';
import { InfoDialog } from './dialogs.ts';

/** Whether the user really wants it gone. */
export function confirmDelete(question: string): Promise<boolean> {
  return new Promise((resolve) => {
    new InfoDialog(Locale.S.DeleteConfirmation, question, (answer) => resolve(answer === true));
  });
}
