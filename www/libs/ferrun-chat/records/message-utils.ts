import type { ChatViewConfig } from './config.ts';
import { contentTypes } from './content-types.ts';
import type { AttachmentMeta, Message, SystemMessageBody } from './message.ts';

type Given = Message | null | undefined;

/** The beginning of a whisper that reports a local error. */
export const errorString = 'errormsg::';

const isOfType = (type: string) => (message: Given) => message?.contentType === type;

export const isAttachment = isOfType(contentTypes.ATTACHMENT);
export const isSystemMessage = isOfType(contentTypes.SYSTEMMESSAGE);
export const isWhisperMessage = isOfType(contentTypes.WHISPER);
export const isQuoteMessage = (message: Given) => Boolean(message?.contentType.includes(contentTypes.QUOTED));
const isWhisperError = (message: Given) => isWhisperMessage(message) && message!.body.includes(errorString);
export const isWhisperUserMessage = (message: Given) => isWhisperMessage(message) && !isWhisperError(message);
export const isFailedMessage = (message: Given) => message?.wzCompChat_state === 'failed';
export const isPendingMessage = (message: Given) => message?.wzCompChat_state === 'pending';

function systemBodyOf({ body }: Message): SystemMessageBody {
  try {
    return Object(JSON.parse(body));
  } catch {
    return {};
  }
}

/** The uploader's mention and the attachment's id. */
function attachmentDataOf(message: Message): string[] | undefined {
  const { data } = systemBodyOf(message);
  return Array.isArray(data) && data.length === 2 ? data.map(String) : undefined;
}

/**
 * Whether this is the platform's notice of an added file. If so, the record gets its own type and the uploader's name.
 */
export function isAttachmentSystemMessage(message: Given): boolean {
  if (message?.contentType === contentTypes.ATTACHMENTSYSTEMMESSAGE) return true;
  if (!message || !isSystemMessage(message) || message.createdBy !== 'system') return false;
  if (systemBodyOf(message).lookupCode !== 'attachment-add' || !attachmentDataOf(message)) return false;
  message.contentType = contentTypes.ATTACHMENTSYSTEMMESSAGE;
  updateAttachmentSystemMessageCreatedBy(message);
  return true;
}

const getAttachmentSystemMessageBody = (message: Message): string => attachmentDataOf(message)?.[1] ?? '';

function updateAttachmentSystemMessageCreatedBy(message: Message): void {
  message.createdBy = attachmentDataOf(message)?.[0]?.replace('@', '') ?? message.createdBy;
}

/** The id of the file behind an attachment's message or its notice; empty for every other message. */
export function attachmentIdOf(message: Message): string {
  if (isAttachment(message)) return message.body;
  return isAttachmentSystemMessage(message) ? getAttachmentSystemMessageBody(message) : '';
}

/** The part before the "/" tells the items how to show a file; hence "pdf/pdf". */
const extensionsByKind = {
  image: ['gif', 'jpeg', 'jpg', 'webp', 'png'],
  audio: ['weba', 'oga', 'midi', 'mp3', 'ogg', 'wav'],
  video: ['3gpp', 'webm', 'ogv', 'mp4', 'mov'],
  pdf: ['pdf'],
};

export function getAttachmentContentType(message: Message): string {
  if (!isAttachment(message) && !isAttachmentSystemMessage(message)) return '';
  const extension = attachmentIdOf(message).split('.').at(-1)!.toLowerCase();
  const [kind] = Object.entries(extensionsByKind).find(([, known]) => known.includes(extension)) ?? [];
  return kind ? `${kind}/${extension}` : 'application/octet-stream';
}

/** A file's name without the signs that turn the writing direction: they can show "fdp.exe" as "exe.pdf". */
export const plainFileName = (name: string): string => name.replace(/\p{Bidi_Control}/gu, '');

export function getAttachmentDisplayName(meta: Pick<AttachmentMeta, 'name' | 'displayName' | 'description'>) {
  const { name, displayName, description = '' } = meta;
  const extensionOf = (text: string) => (text?.lastIndexOf('.') > 0 ? text.slice(text.lastIndexOf('.')) : '');
  const isFileName = extensionOf(name) && extensionOf(name) === extensionOf(description);
  return plainFileName(String(displayName || (isFileName ? description : name) || ''));
}

/** Whether the host wants to show it. Only the platform's own notices can be refused. */
export function checkAllowedPlatformSystemMessage(message: Message, config?: ChatViewConfig): boolean {
  if (!isSystemMessage(message) || message.createdBy !== 'system') return true;
  const { lookupCode } = systemBodyOf(message);
  if (!lookupCode || lookupCode === 'attachment-add') return true;
  if (lookupCode === 'attachment-delete') return false;
  return config?.allowedPlatformSystemMessages?.includes(lookupCode) ?? true;
}
