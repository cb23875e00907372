import { analyticEvent } from '../../records/analytics.ts';
import { attachmentIdOf, isAttachmentSystemMessage } from '../../records/message-utils.ts';
import { log } from '../../services/log.ts';
import { t } from '../../services/texts.ts';
import type { Upload, UploadFailure } from '../../services/uploads.ts';
import { goToLatest } from '../list/search-and-jump.ts';
import type { View } from '../state.ts';

const outputs = { started: 'onUploadStart', ended: 'onUploadEnd', failed: 'onUploadError' } as const;

const failureTexts: Record<UploadFailure, string> = {
  unreadable: 'wz_chat.fileNotSupportedUploadAsZip',
  refused: 'wz_chat.uploadFailedTryAgain',
  unannounced: 'wz_chat.failedToCreateAttachmentMessage',
};

/** Hands files to the service that sees them through. */
export async function sendAttachments(
  view: View,
  conversationId: string,
  uploads: Upload[],
  words?: Promise<unknown>,
): Promise<void> {
  const isShown = conversationId === view.id;
  const generateSystemMessages = isShown ? view.currentConversation.generateSystemMessages : undefined;
  log.debug('chat.component.sendAttachments()', uploads.length, conversationId, generateSystemMessages);
  if (isShown) {
    void goToLatest(view);
    view.scrolling.scrollToBottom();
  }
  await view.services.uploads.send({ conversationId, uploads, words, generateSystemMessages });
}

export function followAttachments(view: View): void {
  const { uploads, hub } = view.services;
  // A failure shows in whichever conversation is open by then, and so names its file.
  view.follow(uploads.events$, 'uploads', (event) => {
    if (event.type === 'started') {
      // The user may be trying again: the error of the first try goes.
      if (view.error.endsWith(t(failureTexts.refused))) view.showError('');
      view.emit('onAnalyticEvent', analyticEvent('send_attachment'));
    }
    if (event.type === 'failed') {
      const { conversationId } = event;
      const text = `${event.name}: ${t(failureTexts[event.failure])}`;
      view.showError(text);
      view.emit('onFileFail', { conversationId, text });
    }
    view.emit(outputs[event.type], event.name);
    view.redraw();
  });
  view.follow(hub.attachmentsDeleted$, 'attachmentRemoved', (attachmentId) => {
    log.info('chat.component.onAttachmentRemoved()', attachmentId);
    const notice = view.messages.find(
      (each) => isAttachmentSystemMessage(each) && attachmentIdOf(each) === attachmentId,
    );
    if (notice) hub.sendMessagesDeleted(notice.messageId, true);
  });
}
