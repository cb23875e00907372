import { emojiFile } from './file.ts';

const flag = String.raw`\p{RI}{2}`;
const keycap = String.raw`[\d#*]\ufe0f\u20e3`;
/** An emoji's first character. One that texts show as a letter is an emoji only with a sign for it. */
const first = String.raw`(?:(?!\p{RI})\p{Emoji_Presentation}|\p{ExtPict}(?=\ufe0f|\p{EMod}))`;
const modifier = String.raw`(?:\ufe0f|\p{EMod}|[\u{e0020}-\u{e007e}]+\u{e007f})?`;

/**
 * Matches every emoji with its modifiers and joiners. Not `\p{RGI_Emoji}`: it expands to thousands of sequences, which
 * take 30 ms to compile before the first message shows.
 */
export const emojiRejex = new RegExp(
  `${flag}|${keycap}|${first}${modifier}(?:\u200d\\p{ExtPict}${modifier})*`,
  'gu',
);

/** An emoji's picture, or the emoji as text if there is none. Not lazy: the browser would request each one twice. */
export function emojiPicture(emoji: string): HTMLImageElement {
  const picture = document.createElement('img');
  Object.assign(picture, { className: 'emoji', alt: emoji, draggable: false });
  picture.addEventListener('error', () => picture.replaceWith(emoji));
  picture.src = emojiFile(emoji);
  return picture;
}
