import { isAttachmentSystemMessage, attachmentIdOf } from '../../records/message-utils.ts';
import { filterText } from '../../helpers/texts.ts';
import { contentTypes } from '../../records/content-types.ts';
import { isLocal, messagesOf, type Message } from '../../records/message.ts';
import { services } from '../../services/index.ts';
import { log } from '../../services/log.ts';
import { isUnanswered, lostAnswerTime, pause, statusOf, withRetries } from '../../services/retry.ts';

/** Shows a text in the error banner, and logs the rest. */
export type Report = (textKey: string, logText: string, ...parameters: unknown[]) => void;

/**
 * Deletes a message and the file behind it. It never rejects, and the list is not touched: the message leaves when
 * its deletion is announced.
 */
export async function deleteMessage(
  message: Message,
  report: Report,
  source = 'chat-item.component.deleteMessage()',
): Promise<void> {
  // One that hasn't left never does.
  await services.outbox.delete(message.messageId);
  const { conversationId, messageId } = message;
  log.info(source, conversationId, messageId);
  const attachmentId = attachmentIdOf(message);
  const isFileGone = attachmentId && (await deleteAttachment(conversationId, attachmentId, report));

  if (isAttachmentSystemMessage(message)) {
    // The notice is the service's and stays there. Without its file, nobody shows it.
    if (!isFileGone) return;
    await checkAndDeleteAttachmentMessage(conversationId, attachmentId, report);
    return services.hub.sendMessagesDeleted(messageId, true);
  }
  if (isLocal(message)) return;
  await withRetries(
    `${source}: delete message ${conversationId} ${messageId}`,
    () => services.conversations.deleteMessage({ conversationId, messageId }),
    { retryOn404: true },
  ).catch(async (error) => {
    if (!(await isGone(messageId, error)))
      report('wz_chat.errorDeletingMessage', `${source}: Error deleting message`, error);
  });
}

/** Whether a message is deleted although the request has failed: by a try whose answer was lost, or by somebody else. */
async function isGone(messageId: string, error: unknown): Promise<boolean> {
  const { hub } = services;
  if (isUnanswered(error)) await pause(lostAnswerTime);
  if (hub.recentDeletedMessages.has(messageId)) return true;
  if (statusOf(error) !== 404) return false;
  hub.sendMessagesDeleted(messageId, true);
  return true;
}

/** Tells whether the file is gone now. */
async function deleteAttachment(
  conversationId: string,
  attachmentId: string,
  report: Report,
): Promise<boolean> {
  const source = 'messageutils.deleteAttachment()';
  log.info(`${source} - Deleting attachment`, conversationId, attachmentId);
  try {
    await withRetries(`${source}: delete attachment ${conversationId} ${attachmentId}`, () =>
      services.conversations.deleteAttachment({ conversationId, attachmentId }),
    );
    return true;
  } catch (error) {
    if (statusOf(error) === 404)
      log.info(`${source} No attachment exists for message`, conversationId, attachmentId);
    else report('wz_chat.errorDeletingAttachment', `${source}: Error deleting attachment`, error);
    return statusOf(error) === 404;
  }
}

/** Deletes the user's own message that carried a file, if there is one. */
export async function checkAndDeleteAttachmentMessage(
  conversationId: string,
  attachmentId: string,
  report: Report,
): Promise<void> {
  const source = 'messageutils.checkAndDeleteAttachmentMessage()';
  const key = attachmentId.split('.')[0]!;
  const fields = {
    createdBy: services.session.userId!,
    conversationId,
    contentType: contentTypes.ATTACHMENT,
  };
  const $Filter = Object.entries(fields)
    .map(([field, value]) => `${field} eq ${filterText(value)}`)
    .join(' and ');
  const hits = await withRetries(`[${source}] - get messages ${conversationId}`, () =>
    services.hub.chat.getMessages({ conversationId, $Filter, $Search: encodeURIComponent(key) }),
  ).catch(log.failure(`${source} - Error searching for attachment message`, conversationId, key));

  // A search also finds what is only alike.
  const messageId = messagesOf(hits).find(({ body }) => body === attachmentId)?.messageId;
  if (!messageId) return log.info(`${source} - No attachment message found`, conversationId, attachmentId);
  try {
    await withRetries(`[${source}] - delete message ${conversationId} ${messageId}`, () =>
      services.conversations.deleteMessage({ conversationId, messageId }),
    );
    log.info(`${source} - Deleted attachment message`, conversationId, messageId);
  } catch (error) {
    if (!(await isGone(messageId, error)))
      report('wz_chat.errorDeletingMessage', `${source}: Error deleting message`, messageId, error);
  }
}
