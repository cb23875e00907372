// The one road from a peer's text to the page. Plain text becomes text nodes, HTML a cleaned fragment; links,
// chips and emoji are then made from its text nodes. No markup is ever put together as a string.
import { find as findLinks } from 'linkifyjs';
import { stretches } from '../../../../app/core/text/address-end.ts';
import { easeLayout, textsIn } from '../../../../app/core/text/long-text.ts';
import { emojiPicture, emojiRejex } from '../../ui-kit/emoji/picture.ts';
import { mentionChip } from '../../ui-kit/mentions/chip.ts';
import { findMentions } from '../../ui-kit/mentions/find.ts';
import type { Words } from './bodies.ts';
import { cleanHtml, leadOutside, mostPieces } from './clean-html.ts';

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

/**
 * The longest words in which links are looked for, as the finder is slow on long ones. No browser opens a longer
 * address, and no site's or mailbox's name alone is longer.
 */
const longest = { address: 2083, name: 320 };

export function richText({ text, isHtml }: Words, wanted: Enrichment): DocumentFragment {
  const fragment = isHtml ? cleanHtml(text) : new DocumentFragment();
  if (!isHtml) fragment.append(text);
  // "report.zip" is a file's name far more often than a site's.
  if (wanted.links && !text.endsWith('.zip')) replaceIn(fragment, 'a', links);
  if (wanted.mentions) replaceIn(fragment, 'a', chips);
  if (wanted.emojiPictures) replaceIn(fragment, '.vx-mention-placeholder', emojis);
  if (wanted.links) easeLayout(fragment);
  return fragment;
}

function replaceIn(root: DocumentFragment, except: string, find: (text: string) => Iterable<Piece>): void {
  let left = mostPieces;
  for (const node of textsIn(root)) {
    if (node.parentElement?.closest(except)) continue;
    const replacement = new DocumentFragment();
    let from = 0;
    for (const piece of find(node.data)) {
      if (piece.start > from) replacement.append(node.data.slice(from, piece.start));
      replacement.append(piece.node);
      from = piece.end;
      if (--left === 0) break;
    }
    if (!from) continue;
    if (from < node.length) replacement.append(node.data.slice(from));
    node.replaceWith(replacement);
    if (!left) return;
  }
}

function* links(text: string): Iterable<Piece> {
  for (const { 0: word, index } of text.matchAll(stretches)) {
    if (word.length > longest[/[/?#]/.test(word) ? 'address' : 'name'] || !/[.:]./.test(word)) continue;
    for (const { href, value, start, end } of findLinks(word, { defaultProtocol: 'https' })) {
      const link = document.createElement('a');
      link.textContent = value;
      // A mail address after an at sign is a mention.
      if (word[start - 1] !== '@' && leadOutside(link, href))
        yield { start: index + start, end: index + end, node: link };
    }
  }
}

function* chips(text: string): Iterable<Piece> {
  for (const mention of findMentions(text)) yield { ...mention, node: mentionChip(mention.text) };
}

/** Replaces emoji by pictures, up to the limit. The device draws the others. */
function* emojis(text: string): Iterable<Piece> {
  if (!/[\u203c-\uffff]/.test(text)) return;
  for (const { 0: emoji, index } of text.matchAll(emojiRejex))
    yield { start: index, end: index + emoji.length, node: emojiPicture(emoji) };
}
