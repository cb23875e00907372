import { citeBeside, replyLimit } from '../../helpers/texts.ts';
import { isQuoteMessage } from '../../records/message-utils.ts';
import type { Message } from '../../records/message.ts';
import { fieldsOf, parseRecord, readQuoted } from '../content/bodies.ts';

const maxInputCharacters = 1024;

export const limitOf = (message: Message): number =>
  isQuoteMessage(message) ? replyLimit : maxInputCharacters;

/**
 * The text that the user edits: the record's own words, never a translation or what was made of them for the screen.
 */
export const editableText = (message: Message): string =>
  isQuoteMessage(message) ? readQuoted(message.body).words.text : message.body;

/** The message's body with other words. If a reply's words grow, the text that it cites is shortened. */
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
