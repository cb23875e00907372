import { citeBeside, replyLimit } from '../../helpers/texts.ts';
import { isQuoteMessage } from '../../records/message-utils.ts';
import type { Message } from '../../records/message.ts';
import { fieldsOf, parseRecord, readQuoted } from '../content/bodies.ts';

const maxInputCharacters = 1024;

export const limitOf = (message: Message): number =>
  isQuoteMessage(message) ? replyLimit : maxInputCharacters;

/** The record's own words: never their translation, nor what was made of them for the screen. */
export const editableText = (message: Message): string =>
  isQuoteMessage(message) ? readQuoted(message.body).words.text : message.body;

/** The message's body with other words. A reply that grows takes the room from its cite. */
export function editedBody(message: Message, text: string): string {
  if (!isQuoteMessage(message)) return text;
  const quoted = parseRecord(message.body);
  const cited = readQuoted(message.body).cite.body;
  return JSON.stringify({
    ...quoted,
    cite: { ...fieldsOf(quoted.cite), body: citeBeside(text, cited) },
    content: { ...fieldsOf(quoted.content), body: text },
  });
}
