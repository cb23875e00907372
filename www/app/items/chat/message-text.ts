import { mediaTypeOf } from '../../../libs/ferrun-chat/records/content-types.ts';
import { chatMessageText, type ChatMessage } from '../../chat/texts.ts';
import { Locale } from '../../core/locale.ts';
import { format } from '../../core/namespace.ts';
import { fromJson, isObject } from '../../core/utils/records.ts';

/** A message of the company's server or of the cloud platform, as far as its text goes. */
export interface WordedMessage extends Omit<ChatMessage, 'message'> {
  message?: unknown;
  contentType?: string;
  fallbackText?: string;
}

const ACTION_CARD = 'application/vnd.vorlund.action-card';

/** What the cloud platform's messages hold, by their content type. */
export const contentTypes = new Map([
  ['application/vnd.vorlund.location', 'location'],
  ['application/vnd.location', 'location'],
  ['x-vorlund/location', 'location'],
  ['application/vnd.vorlund.attachment', 'attachment'],
  ['text/plain', 'plain'],
  ['text/html', 'html'],
  [ACTION_CARD, 'response'],
  ['application/vnd.vorlund.quoted-message', 'response'],
  ['application/vnd.vorlund.system-message', 'system'],
]);

const characters: Record<string, string> = { amp: '&', lt: '<', gt: '>', quot: '"', '#39': "'" };

/** A message's text for one line of a list. `sender` is a name, or empty. */
export function previewText(record: WordedMessage, sender: string): string {
  return unescaped(describe(record, sender)) || Locale.S.ClickToView;
}

const GUID = String.raw`[\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12}`;
/**
 * A user's id is a GUID, also right behind a bracket, and some clients write it in braces; what follows it belongs to the
 * sentence.
 */
const MENTION = new RegExp(
  String.raw`@\{(${GUID})\}|(?:(?<=^|\s)@|@(?=${GUID}))([\w@#$&()\x60.+,/\\-]{1,36})`,
  'gi',
);

export function mentionedIn(text: string): string[] {
  return Array.from(text.matchAll(MENTION), ([, braced, id = braced]) => id!);
}

/** A cloud message's text for one line of a list, with names in place of ids. In a stream it begins with the sender. */
export function listText(
  record: WordedMessage & { body: string; createdBy: string },
  nameOf: (userId: string) => string,
  isOfStream: boolean,
): string {
  const kind = contentTypes.get(record.contentType ?? '');
  const sender = nameOf(record.createdBy);
  const body = kind === 'html' ? withoutTags(record.body) : record.body;
  const text = previewText({ ...record, body }, sender).replace(
    MENTION,
    (_all, braced, id = braced) => `@${nameOf(id) || id}`,
  );
  // Only the platform's own notices go without the sender's name. A member could write anything in the form of one.
  const isNotice =
    kind === 'system' && (record.createdBy === 'system' || (sender && text.startsWith(sender)));
  const saysWho = isNotice || (sender && (kind === 'location' || kind === 'attachment'));
  return isOfStream && !saysWho ? `${sender || Locale.S.UnknownUser}: ${text}` : text;
}

function withoutTags(markup: string): string {
  return markup
    .replace(/<(style|script)\b.*?<\/\1>|<\/?(?:br|p|div|li|tr|td|h\d)\b[^<>]*>|&nbsp;/gis, ' ')
    .replace(/<[^<>]*>/g, '')
    .replace(/\s+/g, ' ')
    .trim();
}

/** The text as it was typed, which the message's own bubble shows. */
export function typedText(record: WordedMessage): string {
  return unescaped(chatMessageText(record as ChatMessage));
}

function describe(record: WordedMessage, sender: string): string {
  const { contentType = '', fallbackText } = record;
  const kind = contentTypes.get(contentType);
  if (kind === 'location') return sender && format(Locale.S.XSharedLocation, sender);
  if (kind === 'attachment') return sender && format(Locale.S.XUploadedAFile, sender);
  if (kind === 'system' && fallbackText) return fallbackText;
  const text = record.message ?? record.body;
  if (kind === 'response') {
    const { body, bodyContentType } = contentType === ACTION_CARD ? { ...parsed(text) } : { body: text };
    return answerIn(body, bodyContentType);
  }
  return parsed(text) ? '' : chatMessageText(record as ChatMessage);
}

/** An answer that quotes a message carries both, as a record. It has no words of its own if a file is the answer. */
function answerIn(text: unknown, type?: unknown): string {
  const answer = parsed(text);
  const { body = answer?.cite ? '' : text, contentType = type } = answer?.content ?? {};
  if (typeof body !== 'string') return '';
  return mediaTypeOf(contentType) === 'text/html' ? withoutTags(body) : body;
}

interface Answer {
  body?: unknown;
  bodyContentType?: unknown;
  cite?: unknown;
  content?: { body?: unknown; contentType?: unknown };
}

/** The record or list that a text spells; nothing for any other. */
function parsed(text: unknown): Answer | undefined {
  const value = typeof text === 'string' ? fromJson(text) : undefined;
  return isObject(value) ? value : undefined;
}

function unescaped(text: string): string {
  return text.replace(/&(amp|lt|gt|quot|#39);/g, (_whole, name: string) => characters[name]!);
}
