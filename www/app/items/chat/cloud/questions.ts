import { constants } from '../../../cloud/constants.ts';
import { isOffline } from '../../../cloud/state.ts';
import { Locale } from '../../../core/locale.ts';
import { get as getSetting } from '../../../core/settings/lookup.ts';
import type { SettingPath } from '../../../core/settings/paths.ts';
import { CustomContextMenuOptions as kinds } from '../../../widgets/menus/context-menu-options.ts';
import { dialogBase } from '../../../widgets/dialogs/dialog-base.ts';
import type { ContextAction } from '../../records.ts';

// How a conversation or stream leaves the user's list: what the way is called, and what the user is asked.

type Removal = ContextAction & { label: string };

export function hideAction(): Removal {
  return { optionType: kinds.remove, label: Locale.S.Hide, icon: 'hide', disabled: isOffline() };
}

export function leaveAction(): Removal {
  return {
    optionType: kinds.leaveFerrunStreamOption,
    label: Locale.S.Leave,
    icon: 'leave',
    disabled: isOffline(),
  };
}

/** Asks a question. Everything but OK is a no. With a setting, the user can choose not to be asked again. */
function ask(title: string, question: string, setting?: SettingPath): Promise<boolean> {
  return new Promise((resolve) => {
    const { OK, DoNotShowAgain } = Locale.S;
    const dialog = new dialogBase(title, 2, question, null, { onDismiss: () => resolve(false) });
    if (setting) dialog.addDoNotShowAgain(DoNotShowAgain, setting);
    dialog.addCancelButton();
    dialog.addDefaultButton(OK, () => resolve(true));
  });
}

export async function confirmHide(count = 1): Promise<boolean> {
  const { HideConfirmation, FerrunChatHideWarning, FerrunChatsHideWarning } = Locale.S;
  const setting = constants.DO_NOT_SHOW_WZPOPUP_FLAG;
  if (getSetting(setting)) return true;
  return ask(HideConfirmation, count > 1 ? FerrunChatsHideWarning : FerrunChatHideWarning, setting);
}

export function confirmLeave(question = Locale.S.WantToLeaveStreamQuestion): Promise<boolean> {
  return ask(Locale.S.LeaveConfirmation, question);
}
