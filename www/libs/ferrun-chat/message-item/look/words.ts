import { guard } from 'lit/directives/guard.js';
import { hasLongWord } from '../../../../app/core/text/long-text.ts';
import { emojiPicture } from '../../ui-kit/emoji/picture.ts';
import type { Words } from '../content/bodies.ts';
import { richText, type Enrichment } from '../content/rich-text.ts';

/**
 * Draws the words. The same nodes stay while the words do, and with them what the user has selected. They go in as one
 * element: for each node that comes into a text with `dir="auto"`, the browser looks through the whole text again.
 */
export const drawnWords = (words: Words, wanted: Enrichment) =>
  guard([words.text, words.isHtml, wanted.emojiPictures, wanted.mentions], () => {
    const whole = document.createElement('span');
    whole.append(richText(words, wanted));
    return whole;
  });

/** Marks an element with very long words, for which the style sheet switches kerning and ligatures off. */
export const markLongWords = (element: HTMLElement): void =>
  void element.toggleAttribute('data-long-words', hasLongWord(element.textContent));

export const emoji = (character: string, asPicture: boolean) =>
  guard([character, asPicture], () => (asPicture ? emojiPicture(character) : character));
