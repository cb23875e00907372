import { domainNameList } from './domain-names.ts';
import { ChatEmoticons } from './emoticons.ts';

/** A piece of a chat text: a link, an emoticon, or the text between them. */
export interface ChatPiece {
  kind: 'text' | 'link' | 'emoticon';
  text: string;
}

/** The lines of a message in pieces, as a conversation shows it. Every white space becomes one blank. */
export function messageLines(message: string): ChatPiece[][] {
  return message
    .split(/\r\n|\r|\n/)
    .map((line) => line.split(/\s/).flatMap((word) => [...piecesOfWord(word), text(' ')]));
}

/** The pieces of a message as a list previews it: links are plain text, and white space stays as it is. */
export function previewPieces(message: string): ChatPiece[] {
  return message.split(/(\s+)/).flatMap((word) => (isWebAddress(word) ? [text(word)] : withEmoticons(word)));
}

/** An address stays in one piece, even if it contains an emoticon. */
function piecesOfWord(word: string): ChatPiece[] {
  if (isWebAddress(word)) return [{ kind: 'link', text: word }];
  return withEmoticons(word).flatMap((piece) => {
    if (piece.kind !== 'text' || !hasDomain(piece.text)) return [piece];
    // A "." at the end belongs to the sentence, not to the link.
    const end = piece.text.endsWith('.') ? -1 : undefined;
    const link: ChatPiece = { kind: 'link', text: piece.text.slice(0, end) };
    return end ? [link, text('.')] : [link];
  });
}

function isWebAddress(word: string): boolean {
  return /^https?:\/\//i.test(word);
}

const domains = new Set(domainNameList);

/** Whether a part after the first "." is a top-level domain: "shop.com", "shop.com/offers", "archive.zip". */
function hasDomain(word: string): boolean {
  const [, ...parts] = word.split('.');
  return parts.some((part) => domains.has(part.split('/', 1)[0]!.toUpperCase()));
}

const emoticons = Object.keys(ChatEmoticons);

/** Splits a word at its emoticons. Those that come first in the list are found first, wherever they are in the word. */
function withEmoticons(word: string, from = 0): ChatPiece[] {
  const index = emoticons.findIndex((emoticon, position) => position >= from && word.includes(emoticon));
  if (index < 0) return word ? [text(word)] : [];
  const emoticon = emoticons[index]!;
  return word.split(emoticon).flatMap((part, position) => {
    const pieces = withEmoticons(part, index + 1);
    return position ? [{ kind: 'emoticon', text: emoticon }, ...pieces] : pieces;
  });
}

function text(value: string): ChatPiece {
  return { kind: 'text', text: value };
}
