/** The emoji table is almost half as large as the library, so it is a file of its own. */
export const emojiTableFile = 'assets/emoji-table.json';

/** An emoji's picture. The files are named by code points, without the variation selector unless there is a joiner. */
export function emojiFile(emoji: string): string {
  const named = emoji.includes('\u200d') ? emoji : emoji.replaceAll('\ufe0f', '');
  const codes = Array.from(named, (character) => character.codePointAt(0)!.toString(16));
  return `assets/emojis/svg/${codes.join('-')}.svg`;
}
