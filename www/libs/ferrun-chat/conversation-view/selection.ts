import { deleteMessage, type Report } from '../message-item/acts/delete.ts';
import type { Message } from '../records/message.ts';
import { t } from '../services/texts.ts';
import { confirm } from '../ui-kit/confirmation.ts';
import type { View } from './state.ts';

/** The selection takes the composer's place, and leaves it empty. */
export function activateSelectMessagesMode(view: View, on: boolean): void {
  if (view.selectMessagesMode === on) return;
  view.selectMessagesMode = on;
  view.emit('onSelectMessageMode', on);
  // No microphone or camera stays on behind the bar.
  if (on) view.composer.stopRecordings();
  if (!on) {
    view.messageDeleteList = [];
    view.composer.discard();
  }
  view.redraw();
}

export function onSelectRemoveMessage(view: View, isSelected: boolean, message: Message): void {
  const others = view.messageDeleteList.filter((each) => each !== message);
  view.messageDeleteList = isSelected ? [...others, message] : others;
  view.redraw();
}

/** Asks, and deletes the selection. After a no it stays. */
export async function deleteMessages(view: View): Promise<void> {
  const selected = view.messageDeleteList;
  const number = selected.length;
  const isOne = number === 1;
  const isWanted = await confirm({
    title: t(`wz_chat.deleteDialogSelected${isOne ? 'Message' : 'Messages'}Button`, { number }),
    bodyText: t(isOne ? 'wz_chat.deleteDialogMessage' : 'wz_chat.deleteDialogSelectedMessages', { number }),
    okButtonText: t('wz_chat.deleteDialogMessageButton'),
    cancelButtonText: t('wz_chat.deleteDialogCancelButton'),
    signal: view.composer.visit,
  });
  if (isWanted) await deleteSelectedMessages(view, selected);
}

/** The conversation stays in use meanwhile: each message leaves it as its deletion is announced. */
async function deleteSelectedMessages(view: View, selected: Message[]): Promise<void> {
  const report: Report = (textKey, logMessage, ...logParameters) =>
    view.messageError({ exceptionLogEvent: { logMessage, logParameters }, errorMessage: t(textKey) });
  activateSelectMessagesMode(view, false);
  for (const message of selected)
    await deleteMessage(message, report, 'chat.component.deleteSelectedMessages()');
}
