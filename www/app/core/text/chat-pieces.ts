import { domainNameList } from './domain-names.ts';
import { ChatEmoticons } from './emoticons.ts';

/** What a chat text is made of, once its emoticons and links are found. */
export interface ChatPiece {
  kind: 'text' | 'link' | 'emoticon';
  text: string;
}

/** A message as its conversation shows it: each line's pieces. Every white space becomes one blank. */
export function messageLines(message: string): ChatPiece[][] {
  return message
    .split(/\r\n|\r|\n/)
    .map((line) => line.split(/\s/).flatMap((word) => [...piecesOfWord(word), text(' ')]));
}

/** A message as a list previews it: without links, and with its own white space. */
export function previewPieces(message: string): ChatPiece[] {
  return message.split(/(\s+)/).flatMap((word) => (isWebAddress(word) ? [text(word)] : withEmoticons(word)));
}

/** An address stays whole, even when it holds what would else be an emoticon. */
function piecesOfWord(word: string): ChatPiece[] {
  if (isWebAddress(word)) return [{ kind: 'link', text: word }];
  return withEmoticons(word).flatMap((piece) => {
    if (piece.kind !== 'text' || !hasDomain(piece.text)) return [piece];
    // The "." that ends a sentence is not part of the link.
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

/** Earlier emoticons are found first, wherever they stand. */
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
