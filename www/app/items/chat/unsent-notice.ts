import { ce } from '../../core/dom/elements.ts';
import { handleClick } from '../../core/dom/events.ts';
import { kivo } from '../../core/kivo.ts';
import { Locale } from '../../core/locale.ts';
import { NOTIFICATIONS } from '../../device/notices/index.ts';
import { extendedDismissToast } from '../../widgets/notices/notices.ts';
import type { ConversationContent } from './conversation-content.ts';

let closeLast = () => {};

/** Tells that something was not sent, with a link to its conversation. If that is open, the message itself says so. */
export function tellUnsent(chat: ConversationContent, text = Locale.S.SendChatError): void {
  const { id, name, isFerrun } = chat;
  if (kivo.backgrounded) return NOTIFICATIONS.notifyChat(id!, name, text, isFerrun, chat.getIsStream());
  if (kivo.app.pages.topView?.()?.msg.chatConvId === id) return;
  const link = ce('button', 'toast-link', text);
  handleClick(link, () => {
    close();
    void chat.startChat();
  });
  // Several texts may fail at once.
  closeLast();
  const close = (closeLast = extendedDismissToast(name, link));
}
