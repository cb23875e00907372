import { isConfirmed } from '../../records/message.ts';
import type { View } from '../state.ts';

/** For Arrow Up in the empty composer. While another message is being edited, the caret goes there. */
export async function editLastOwnMessage(view: View, event: KeyboardEvent): Promise<void> {
  const { config, services, scrolling, composer } = view;
  if (!config?.showMessageOptionsEdit || config.smsMode || !services.session.allowEditDelete) return;
  const items = [...(scrolling.scrollingContainer?.querySelectorAll('chat-item') ?? [])];
  const last = items.findLast(({ isMine, isTextContentType }) => isMine && isTextContentType);
  if (!last) return;
  event.preventDefault();
  // The service has nothing to change of one that hasn't reached it, and the user may find something else to do.
  const { visit } = composer;
  await services.outbox.settled(last.item);
  if (isConfirmed(last.item) && !visit.aborted && !composer.text) last.editMessage();
}
