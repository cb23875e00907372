import { readJson } from '../../../elements/translations.ts';
import type { EmojiCategory } from './entry.ts';
import { emojiTableFile } from './file.ts';
import { EmojiIndex } from './search.ts';

export interface EmojiTable {
  categories: EmojiCategory[];
  index: EmojiIndex;
}

export function indexed(categories: EmojiCategory[]): EmojiTable {
  return { categories, index: new EmojiIndex(categories.flatMap(({ emojis }) => emojis)) };
}

let loading: Promise<EmojiTable> | undefined;

/** Loads the emoji when the first picker opens, for all pickers. After a failure the next call tries again. */
export function loadEmojiTable(): Promise<EmojiTable> {
  return (loading ??= readJson(emojiTableFile)
    .then((categories) => indexed(categories as EmojiCategory[]))
    .catch((error: unknown) => {
      loading = undefined;
      throw error;
    }));
}
