// The one road from a peer's text to the page. Plain text becomes text nodes, HTML a cleaned fragment; links,
// chips and emoji are then made from its text nodes. No markup is ever put together as a string.
import { find as findLinks } from 'linkifyjs';
import { emojiPicture, emojiRejex } from '../../ui-kit/emoji/picture.ts';
import { mentionChip } from '../../ui-kit/mentions/chip.ts';
import { findMentions } from '../../ui-kit/mentions/find.ts';
import type { Words } from './bodies.ts';
import { cleanHtml, leadOutside } from './clean-html.ts';

export interface Enrichment {
  links?: boolean;
  mentions?: boolean;
  /** Pictures in place of the device's own emoji. */
  emojiPictures?: boolean;
}

/** A stretch of a text and what stands in its place. */
interface Piece {
  start: number;
  end: number;
  node: Node;
}

/** The link finder is slow on long words. No browser opens a longer address, and no site's or mail's name alone is longer. */
const longest = { address: 2083, name: 320 };

/** Each is an element and a request: thousands in one text would stop the page. */
const mostPictures = 500;
/** The time for kerning and ligatures grows with the square of a word's length. */
const longWord = /\S{1000}/;

export function richText({ text, isHtml }: Words, wanted: Enrichment): DocumentFragment {
  const fragment = isHtml ? cleanHtml(text) : new DocumentFragment();
  if (!isHtml) fragment.append(text);
  // "report.zip" is a file's name far more often than a site's.
  if (wanted.links && !text.endsWith('.zip')) replaceIn(fragment, 'a', links);
  if (wanted.mentions) replaceIn(fragment, 'a', chips);
  if (wanted.emojiPictures) replaceIn(fragment, '.vx-mention-placeholder', emojis());
  if (wanted.links && longWord.test(fragment.textContent)) {
    const plain = document.createElement('span');
    plain.className = 'long-words';
    plain.append(fragment);
    fragment.append(plain);
  }
  return fragment;
}

function replaceIn(root: DocumentFragment, except: string, find: (text: string) => Piece[]): void {
  const walker = document.createTreeWalker(root, NodeFilter.SHOW_TEXT);
  const texts: Text[] = [];
  while (walker.nextNode()) texts.push(walker.currentNode as Text);

  for (const node of texts.filter(({ parentElement }) => !parentElement?.closest(except))) {
    const pieces = find(node.data);
    if (!pieces.length) continue;
    const replacement = new DocumentFragment();
    let from = 0;
    for (const piece of pieces) {
      if (piece.start > from) replacement.append(node.data.slice(from, piece.start));
      replacement.append(piece.node);
      from = piece.end;
    }
    if (from < node.length) replacement.append(node.data.slice(from));
    node.replaceWith(replacement);
  }
}

function links(text: string): Piece[] {
  const pieces: Piece[] = [];
  for (const { 0: word, index } of text.matchAll(/\S+/g)) {
    if (word.length > longest[/[/?#]/.test(word) ? 'address' : 'name'] || !/[.:]./.test(word)) continue;
    for (const { href, value, start, end } of findLinks(word, { defaultProtocol: 'https' })) {
      const link = document.createElement('a');
      link.textContent = value;
      // After an at sign, a mail address is a mention.
      if (word[start - 1] !== '@' && leadOutside(link, href))
        pieces.push({ start: index + start, end: index + end, node: link });
    }
  }
  return pieces;
}

const chips = (text: string): Piece[] =>
  findMentions(text).map((mention) => ({ ...mention, node: mentionChip(mention.text) }));

/** The first ones of the whole text. The device draws the others. */
function emojis(): (text: string) => Piece[] {
  let left = mostPictures;
  return (text) => {
    const pieces: Piece[] = [];
    if (!left || !/[\u203c-\uffff]/.test(text)) return pieces;
    for (const { 0: emoji, index } of text.matchAll(emojiRejex)) {
      pieces.push({ start: index, end: index + emoji.length, node: emojiPicture(emoji) });
      if (--left === 0) break;
    }
    return pieces;
  };
}
