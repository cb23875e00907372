import { Locale } from '../../core/locale.ts';
import { InfoDialog } from './dialogs.ts';

/** Asks whether to delete something. Everything but a yes is a no. */
export function confirmDelete(question: string): Promise<boolean> {
  return new Promise((resolve) => {
    new InfoDialog(Locale.S.DeleteConfirmation, question, (answer) => resolve(answer === true));
  });
}
