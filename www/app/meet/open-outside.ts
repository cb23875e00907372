import { build } from '../core/build.ts';
import { kivo } from '../core/kivo.ts';
import { Locale } from '../core/locale.ts';
import { dialogBase } from '../widgets/dialogs/dialog-base.ts';

/**
 * Opens a meeting's page. A browser opens a tab only soon after a press, and Safari none once the app has had to ask a
 * server. If it refuses, the user is asked to press Open.
 */
export function openOutside(address: string, title: string): dialogBase | undefined {
  const open = () => kivo.externalUrl(address);
  if (!build.browser) return void open();
  const tab = globalThis.open(address);
  // The page gets no hold of the app.
  if (tab) return void (tab.opener = null);
  const { MeetingOpensInTab, Open } = Locale.S;
  const dialog = new dialogBase(title, 2, MeetingOpensInTab);
  dialog.addCancelButton();
  dialog.addDefaultButton(Open, open);
  return dialog;
}
