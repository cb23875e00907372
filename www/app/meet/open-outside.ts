import { build } from '../core/build.ts';
import { kivo } from '../core/kivo.ts';
import { Locale } from '../core/locale.ts';
import { dialogBase } from '../widgets/dialogs/dialog-base.ts';

/** A browser opens a tab only while the user is acting. Once that moment has passed, they are asked to press Open. */
export function openOutside(address: string, title: string): dialogBase | undefined {
  const open = () => kivo.externalUrl(address);
  if (!build.browser || navigator.userActivation?.isActive !== false) return void open();
  const { MeetingOpensInTab, Open } = Locale.S;
  const dialog = new dialogBase(title, 2, MeetingOpensInTab);
  dialog.addCancelButton();
  dialog.addDefaultButton(Open, open);
  return dialog;
}
