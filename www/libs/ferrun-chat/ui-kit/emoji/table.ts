import { once } from 'es-toolkit';
import type { EmojiCategory } from './entry.ts';
import { EmojiIndex } from './search.ts';
import { EMOJI_CATEGORIES } from './table.g.ts';

/** Read when the first picker opens, and shared by all. */
export const emojiTable = once(() => {
  const categories: EmojiCategory[] = JSON.parse(EMOJI_CATEGORIES);
  return { categories, index: new EmojiIndex(categories.flatMap(({ emojis }) => emojis)) };
});
