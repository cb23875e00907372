import { contentTypes } from '../../records/content-types.ts';
import type { Message } from '../../records/message.ts';
import { t } from '../../services/texts.ts';
import { outgoingText } from '../../ui-kit/mentions/content.ts';
import { readCardHeadline, type Words } from './bodies.ts';
import { cleanHtml } from './clean-html.ts';
import type { Content } from './content.ts';

export const plainWords = ({ text, isHtml }: Words): string =>
  isHtml ? outgoingText(cleanHtml(text)).trim() : text;

/** A message as one text, for a reply to cite and for the host's menu. It is never a translation. */
export function convertMessageToText(message: Message, content: Content, attachmentName = ''): string {
  const { body, contentType } = message;
  if (contentType === contentTypes.TEXT) return body;
  if (contentType === contentTypes.HTML) return plainWords({ text: body, isHtml: true });

  switch (content.kind) {
    case 'quoted':
    case 'whisper':
      return plainWords(content.words);
    case 'attachment':
      return attachmentName;
    case 'location':
      return t('wz_chat.sharedALocation');
    case 'actionCard':
      return content.card.title || content.card.subTitle || plainWords(content.card.words);
    case 'voicemail':
      return t('wz_chat.voicemail');
    case 'missedCall':
      return [t('wz_chat.missedCall'), content.call.fromName].filter(Boolean).join(': ');
    case 'adaptiveCard':
      return readCardHeadline(body) || t('wz_chat.adaptiveCard');
    default:
      return body;
  }
}
