import { isConfirmed } from '../../records/message.ts';
import type { View } from '../state.ts';

/** For Arrow Up in the empty composer. While another message is being edited, the caret goes there. */
export function editLastOwnMessage(view: View, event: KeyboardEvent): void {
  const { config, services, scrolling } = view;
  if (!config?.showMessageOptionsEdit || config.smsMode || !services.session.allowEditDelete) return;
  const items = [...(scrolling.scrollingContainer?.querySelectorAll('chat-item') ?? [])];
  const last = items.findLast(({ isMine, isTextContentType }) => isMine && isTextContentType);
  // The service has nothing to change of one that hasn't reached it.
  if (last && isConfirmed(last.item)) last.editMessage(event);
}
