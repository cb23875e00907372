import { emojiFile } from './file.ts';

const flag = String.raw`\p{RI}{2}`;
const keycap = String.raw`[\d#*]\ufe0f\u20e3`;
/** An emoji's first character. One that texts show as a letter is an emoji only with a sign for it. */
const first = String.raw`(?:(?!\p{RI})\p{Emoji_Presentation}|\p{ExtPict}(?=\ufe0f|\p{EMod}))`;
const modifier = String.raw`(?:\ufe0f|\p{EMod}|[\u{e0020}-\u{e007e}]+\u{e007f})?`;

/**
 * Every emoji of a text, each with its modifiers and joiners. `\p{RGI_Emoji}` would do, but stands for a list of
 * thousands: before the first message shows, the browser would read it for 30 ms.
 */
export const emojiRejex = new RegExp(
  `${flag}|${keycap}|${first}${modifier}(?:\u200d\\p{ExtPict}${modifier})*`,
  'gu',
);

/**
 * An emoji's picture. If there is none yet, the device draws the emoji. The picture isn't lazy: the browser would ask
 * for each twice, and a text may have a thousand of the same small file.
 */
export function emojiPicture(emoji: string): HTMLImageElement {
  const picture = document.createElement('img');
  Object.assign(picture, { className: 'emoji', alt: emoji, draggable: false });
  picture.addEventListener('error', () => picture.replaceWith(emoji));
  picture.src = emojiFile(emoji);
  return picture;
}
