import type { Message } from '../records/message.ts';
import type { View } from './state.ts';

/** The selection takes the composer's place, and leaves it empty. */
export function activateSelectMessagesMode(view: View, on: boolean): void {
  if (view.selectMessagesMode === on) return;
  view.selectMessagesMode = on;
  view.emit('onSelectMessageMode', on);
  if (!on) {
    view.messageDeleteList = [];
    view.composer.clear();
  }
  view.redraw();
}

export function onSelectRemoveMessage(view: View, isSelected: boolean, message: Message): void {
  const others = view.messageDeleteList.filter((each) => each !== message);
  view.messageDeleteList = isSelected ? [...others, message] : others;
  view.redraw();
}
