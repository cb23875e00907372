import { emojiFile } from './file.ts';

/** Every emoji of a text, each with its modifiers and joiners. */
export const emojiRejex = new RegExp(String.raw`\p{RGI_Emoji}`, 'gv');

/**
 * An emoji that is newer than the pictures shows as the device draws it. Not a lazy picture: the browser would ask
 * for each twice, and a text may have a thousand of the same small file.
 */
export function emojiPicture(emoji: string): HTMLImageElement {
  const picture = document.createElement('img');
  Object.assign(picture, { className: 'emoji', alt: emoji, draggable: false });
  picture.addEventListener('error', () => picture.replaceWith(emoji));
  picture.src = emojiFile(emoji);
  return picture;
}
