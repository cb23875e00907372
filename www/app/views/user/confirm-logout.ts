import { Locale } from '../../core/locale.ts';
import { PSP } from '../../softphone/index.ts';
import { dialogBase } from '../../widgets/dialogs/dialog-base.ts';

export function confirmLogout(goOn: () => void): void {
  const { Logout, LogoutConfirmation, Yes } = Locale.S;
  const dialog = new dialogBase(Logout, 2, LogoutConfirmation);
  dialog.addCancelButton();
  dialog.addButton(Yes, null, goOn, false, true);
}

/** The session lasts as long as they do. */
export function endCalls(): void {
  for (const call of Object.values(PSP.getAllCalls())) call.hangup();
}
