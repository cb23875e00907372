/** Every emoji of a text, each with its modifiers and joiners. */
export const emojiRejex = new RegExp(String.raw`\p{RGI_Emoji}`, 'gv');

/** The files are named by code points, without the variation selector unless a joiner is among them. */
export function emojiFile(emoji: string): string {
  const named = emoji.includes('\u200d') ? emoji : emoji.replaceAll('\ufe0f', '');
  const codes = Array.from(named, (character) => character.codePointAt(0)!.toString(16));
  return `assets/emojis/svg/${codes.join('-')}.svg`;
}

/** An emoji that is newer than the pictures shows as the device draws it. */
export function emojiPicture(emoji: string): HTMLImageElement {
  const picture = document.createElement('img');
  Object.assign(picture, { className: 'emoji', alt: emoji, loading: 'lazy', draggable: false });
  picture.addEventListener('error', () => picture.replaceWith(emoji));
  picture.src = emojiFile(emoji);
  return picture;
}
