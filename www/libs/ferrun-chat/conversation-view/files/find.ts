import { pause } from '../../../../app/core/utils/waiting.ts';
import { attachmentIdOf } from '../../records/message-utils.ts';
import { messagesOf, type Message } from '../../records/message.ts';
import { log } from '../../services/log.ts';
import { withRetries } from '../../services/retry.ts';
import { t } from '../../services/texts.ts';
import { goToMessage, loadMessageSnapshot } from '../list/search-and-jump.ts';
import type { View } from '../state.ts';

/** Milliseconds: for a picture to load, and between two looks at it. */
const loadingTime = 2000;
const lookEvery = 50;

const carries = (attachmentId: string) => (message: Message) => attachmentIdOf(message) === attachmentId;

/** The id of the file's message, or of the notice that stands for it. Undefined offline, or after a switch. */
async function getMessageIdOfAttachmentMessage(
  view: View,
  attachmentId: string,
): Promise<string | undefined> {
  const { id: conversationId, services } = view;
  const where = 'messageutils.getMessageIdOfAttachmentMessage()';
  if (view.isOffline) return undefined;
  const $Search = encodeURIComponent(attachmentId.split('.')[0]!);
  const hits = await withRetries(`[${where}] - get messages ${conversationId}`, () =>
    services.hub.chat.getMessages({ conversationId, $Search }),
  ).catch(log.failure(`${where} - Error searching for attachment message`, conversationId));
  // If there are both, the list shows the notice.
  const found = messagesOf(hits).filter(carries(attachmentId));
  const message = found.find(({ body }) => body !== attachmentId) ?? found[0];
  if (!message) log.info(`${where} - No attachment message found`, conversationId, attachmentId);
  return conversationId === view.id ? message?.messageId : undefined;
}

export async function findAttachment(view: View, attachmentId: string): Promise<void> {
  const shown = view.messages.find(carries(attachmentId));
  const messageId = shown?.messageId ?? (await getMessageIdOfAttachmentMessage(view, attachmentId));
  if (messageId) await goToMessage(view, { messageId, forceSearch: !shown });
}

/** Opens a file's viewer, wherever in the conversation its message is. */
export async function showFileFullScreen(view: View, attachmentId: string, type: string): Promise<void> {
  const report = (reason: string) =>
    view.messageError({
      exceptionLogEvent: {
        logMessage: 'chat.component.showFileFullScreen(): Message not found',
        logParameters: [attachmentId, reason],
      },
      errorMessage: t('wz_chat.failedToPreview'),
    });
  if (!view.messages.some(carries(attachmentId))) {
    const messageId = await getMessageIdOfAttachmentMessage(view, attachmentId);
    if (!messageId) return;
    if (view.services.hub.recentDeletedMessages.has(messageId)) return report('Recently deleted');
    await loadMessageSnapshot(view, messageId);
  }
  const items = view.scrolling.scrollingContainer?.querySelectorAll('chat-item') ?? [];
  const item = [...items].find((each) => each.attachmentId === attachmentId);
  if (!item) return;
  if (type === 'pdf') return item.fullScreenPdf();

  for (let waited = 0; item.isConnected; waited += lookEvery) {
    if (item.imageViewerUrl) return item.fullScreenImage();
    // A large picture only loads after a press, and the user has just pressed something.
    if (item.attachment?.state === 'large') await item.attachment.expandImage();
    else if (waited >= loadingTime) return report('imageFullScreenTimeout expired');
    else await pause(lookEvery);
  }
}
