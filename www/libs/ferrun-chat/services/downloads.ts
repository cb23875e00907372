import { services } from './index.ts';
import { log } from './log.ts';

export interface StoredFile {
  conversationId: string;
  attachmentId: string;
}

/**
 * Media types of files that may be opened. Others are only saved: with the uploader's type, an HTML file would open in
 * the app's own origin.
 */
const typesByExtension = new Map(
  Object.entries({
    gif: 'image/gif',
    jpeg: 'image/jpeg',
    jpg: 'image/jpeg',
    webp: 'image/webp',
    png: 'image/png',
    weba: 'audio/webm',
    oga: 'audio/ogg',
    midi: 'audio/midi',
    mp3: 'audio/mpeg',
    ogg: 'audio/ogg',
    wav: 'audio/wav',
    '3gpp': 'video/3gpp',
    webm: 'video/webm',
    ogv: 'video/ogg',
    mp4: 'video/mp4',
    mov: 'video/quicktime',
    pdf: 'application/pdf',
  }),
);

export async function getAttachmentAsBlob({ conversationId, attachmentId }: StoredFile): Promise<Blob> {
  const type = typesByExtension.get(attachmentId.split('.').at(-1)!.toLowerCase());
  const asBlob = (content: BlobPart) => new Blob([content], { type: type ?? 'application/octet-stream' });
  const unsent = services.outbox.of(conversationId).find(({ body }) => body === attachmentId);
  if (unsent?.wzCompChat_file) return asBlob(unsent.wzCompChat_file);
  try {
    await services.session.whenSignedIn();
    const answer = await services.hub.chat.getAttachmentBinary({ conversationId, attachmentId });
    const { stream, bytes } = answer;
    // A captive portal may have answered with its login page.
    const isPage = answer.type?.startsWith('text/html') && !/\.x?html?$/i.test(attachmentId);
    if (isPage) throw new Error('A page came in place of the file');
    return asBlob(bytes ?? (await new Response(stream as BodyInit).arrayBuffer()));
  } catch (error) {
    log.error('chat-conversation.service.getAttachmentAsBlob() error', error);
    throw error;
  }
}

/** Saves the file under its name, else under its id. */
export async function downloadAttachment(file: StoredFile & { name?: string | undefined }): Promise<void> {
  const blob = await getAttachmentAsBlob(file);
  const isIos = services.hub.browser?.os.toLowerCase() === 'ios';
  const href = isIos ? await dataAddressOf(blob) : URL.createObjectURL(blob);
  const link = Object.assign(document.createElement('a'), {
    href,
    download: file.name || file.attachmentId,
    hidden: true,
  });
  document.body.append(link);
  link.click();
  link.remove();
  // The browser reads the content after the click, in its own time.
  setTimeout(() => URL.revokeObjectURL(href), 60_000);
}

/** An address by which the page shows a blob until the signal is aborted. Apple's web views take data addresses only. */
export async function addressOf(blob: Blob, signal: AbortSignal): Promise<string> {
  signal.throwIfAborted();
  const browser = services.hub.browser?.name;
  if (browser === 'ios-webview' || (browser === 'safari' && blob.type === 'application/pdf'))
    return dataAddressOf(blob);
  const address = URL.createObjectURL(blob);
  signal.addEventListener('abort', () => URL.revokeObjectURL(address));
  return address;
}

function dataAddressOf(blob: Blob): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.addEventListener('load', () => resolve(reader.result as string));
    reader.addEventListener('error', () => reject(reader.error));
    reader.readAsDataURL(blob);
  });
}
