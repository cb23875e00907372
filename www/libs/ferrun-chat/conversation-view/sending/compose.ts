import { citeBeside, escapeRegExp } from '../../helpers/texts.ts';
import { contentTypes } from '../../records/content-types.ts';
import type { Cite, QuotedMessageBody } from '../../records/message.ts';
import { emojiDictionary } from '../../ui-kit/emoji/emoticons.ts';
import { unifiedToNative } from '../../ui-kit/emoji/entry.ts';

/** Makes emoji of a text's emoticons. One that touches another character stays as typed. */
export function replaceEmojiOnSend(text: string): string {
  return emojiDictionary.reduce((result, [typed, codePoint]) => {
    const emoji = unifiedToNative(codePoint);
    const pattern = escapeRegExp(typed);
    const inside = new RegExp(String.raw`\s${pattern}\s`, 'g');
    const atAnEnd = new RegExp(`^${pattern}(?= |$)|(?<= )${pattern}$`, 'g');
    // Replaced twice, as two emoticons may share one blank.
    return result.replace(inside, ` ${emoji} `).replace(atAnEnd, emoji).replace(inside, ` ${emoji} `);
  }, text);
}

export interface Content {
  body: string;
  contentType: string;
  fallbackText?: string;
}

/** The message that is sent for a text, alone or as a reply. */
export function parseMessage(typed: string, cite?: Cite): Content {
  const text = replaceEmojiOnSend(typed);
  return cite ? parseQuotedMessage(text, cite) : { body: text, contentType: contentTypes.TEXT };
}

function parseQuotedMessage(text: string, cited: Cite): Content {
  const cite = { ...cited, body: citeBeside(text, cited.body) };
  const quote: QuotedMessageBody = {
    cite,
    content: { ...(text && { body: text }), contentType: contentTypes.TEXT },
  };
  return {
    body: JSON.stringify(quote),
    contentType: contentTypes.QUOTED,
    fallbackText: `"${cite.body}": ${text}`,
  };
}
