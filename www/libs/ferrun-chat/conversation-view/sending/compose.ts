import { escapeRegExp, getQuotedBodyLength, shortenQuoteMessageCiteBody } from '../../helpers/texts.ts';
import { contentTypes } from '../../records/content-types.ts';
import type { Cite, QuotedMessageBody } from '../../records/message.ts';
import { emojiDictionary } from '../../ui-kit/emoji/emoticons.ts';
import { unifiedToNative } from '../../ui-kit/emoji/entry.ts';

/** For a reply and its cite together, as lengths of JSON; and what the cite gets at least. */
const quoteBudget = 811;
const shortestCite = 47;

/** An emoticon that touches another character stays as typed. */
export function replaceEmojiOnSend(text: string): string {
  return emojiDictionary.reduce((result, [typed, codePoint]) => {
    const emoji = unifiedToNative(codePoint);
    const pattern = escapeRegExp(typed);
    const inside = new RegExp(String.raw`\s${pattern}\s`, 'g');
    const atAnEnd = new RegExp(`^${pattern}(?= |$)|(?<= )${pattern}$`, 'g');
    // Twice: two emoticons may share one blank.
    return result.replace(inside, ` ${emoji} `).replace(atAnEnd, emoji).replace(inside, ` ${emoji} `);
  }, text);
}

export interface Content {
  body: string;
  contentType: string;
  fallbackText?: string;
}

/** What goes out for a text, alone or as a reply. */
export function parseMessage(typed: string, cite?: Cite): Content {
  const text = replaceEmojiOnSend(typed);
  return cite ? parseQuotedMessage(text, cite) : { body: text, contentType: contentTypes.TEXT };
}

function parseQuotedMessage(text: string, cited: Cite): Content {
  const budget = Math.max(quoteBudget - getQuotedBodyLength(text), shortestCite);
  const cite = { ...cited, body: shortenQuoteMessageCiteBody(budget, cited.body) ?? cited.body };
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
