import type { ChatItem } from '../chat-item.ts';

export function fullScreenImage({ liveView, imageViewerUrl, attachment, item }: ChatItem): void {
  if (imageViewerUrl)
    liveView?.fullScreenImage({ source: imageViewerUrl, name: attachment?.name, id: attachment?.id, item });
}

/** Opens the message's own PDF, or the one that its text links to. A host may bring its own viewer. */
export async function fullScreenPdf(owner: ChatItem): Promise<void> {
  const { content, attachment, settings, item } = owner;
  const link = content.kind === 'words' ? content.pdf : undefined;
  const attachmentId = link ?? attachment?.id;
  if (!attachmentId) return;
  try {
    const name = await attachment?.nameOnceKnown();
    owner.signal.throwIfAborted();
    if (settings.fullScreenPdfOverride)
      return void settings.fullScreenPdfOverride({ conversationId: item.conversationId, attachmentId, name });
    const source = link ?? (await attachment!.loadPdf());
    owner.view?.fullScreenPdf({ source, name, id: attachment?.id, item });
  } catch (error) {
    if (!owner.signal.aborted)
      owner.report('wz_chat.failedToPreview', 'chat-item.component.fullScreenPdf(): Error', error);
  }
}
