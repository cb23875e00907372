import { templates } from '../../templates/templates.g.ts';
import { kivo } from '../core/kivo.ts';
import { Locale } from '../core/locale.ts';
import { ViewUtils } from '../core/view-utils.ts';
import type { JSView } from '../core/view.ts';
import { SETTINGS } from '../server/settings/index.ts';
import { WSP } from '../server/socket/index.ts';
import { USER } from '../server/user/index.ts';
import { buttonTable } from './widgets/button.ts';
import { InfoDialog } from './widgets/dialogs.ts';
import { imageBlock } from './widgets/image-block.ts';

/** The app's first page: who is logged in, and whether the server is there. */
export function viewmain(view: JSView): void {
  const frame = ViewUtils.initElement(view.container, templates.main);
  const picture = new imageBlock(frame.picture);

  const show = () => {
    const { firstName = '', lastName = '', displayName, primaryEmail } = USER.account;
    frame.name.textContent = displayName || `${firstName} ${lastName}`.trim() || SETTINGS.zamUser();
    frame.address.textContent = primaryEmail ?? '';
    picture.setInitialsText(firstName.charAt(0) + lastName.charAt(0));
    picture.setImage(null);
    const isCutOff = kivo.app.launchedWithoutServer || WSP.getStatus() === WSP.WSP_ConnectionRetrying;
    frame.connection.textContent = isCutOff ? Locale.S.NoServerLimitedFunctionality : '';
  };
  view.handleMessage(({ name }) => {
    if (name === USER.CHANGE_MESSAGE || name === WSP.STATUS_MESSAGE) show();
  });
  show();

  new buttonTable(1, frame.buttons).addButton(Locale.S.LogoutText, null, () => {
    const { LogoutText, LogoutConfirmation } = Locale.S;
    new InfoDialog(LogoutText, LogoutConfirmation, (isWanted) => {
      if (isWanted) void SETTINGS.factoryReset(true);
    });
  });
  frame.name.focus();
}
