/** Almost half as large as the library, so it lies beside it. */
export const emojiTableFile = 'assets/emoji-table.json';

/** The files are named by code points, without the variation selector unless a joiner is among them. */
export function emojiFile(emoji: string): string {
  const named = emoji.includes('\u200d') ? emoji : emoji.replaceAll('\ufe0f', '');
  const codes = Array.from(named, (character) => character.codePointAt(0)!.toString(16));
  return `assets/emojis/svg/${codes.join('-')}.svg`;
}
