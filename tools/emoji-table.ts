import { readdir, readFile } from 'node:fs/promises';
import { startCase } from 'es-toolkit';
import { emojiFile } from '../www/libs/ferrun-chat/ui-kit/emoji/file.ts';
import {
  unifiedToNative,
  type EmojiCategory,
  type EmojiEntry,
} from '../www/libs/ferrun-chat/ui-kit/emoji/entry.ts';

/** An emoji in the form of `emoji-datasource`. */
interface Source {
  name: string;
  unified: string;
  short_name: string;
  short_names: string[];
  text: string | null;
  texts: string[] | null;
  category: string;
  sort_order: number;
  skin_variations?: Record<string, { unified: string }>;
  obsoletes?: string;
  obsoleted_by?: string;
}

/** The id and name of each category, and the source's categories in it. */
const categories = [
  ['people', 'Smileys & People', 'Smileys & Emotion', 'People & Body'],
  ['nature', 'Animals & Nature', 'Animals & Nature'],
  ['foods', 'Food & Drink', 'Food & Drink'],
  ['activity', 'Activities', 'Activities'],
  ['places', 'Travel & Places', 'Travel & Places'],
  ['objects', 'Objects', 'Objects'],
  ['symbols', 'Symbols', 'Symbols'],
  ['flags', 'Flags', 'Flags'],
] as const;

const modifiers = ['1F3FB', '1F3FC', '1F3FD', '1F3FE', '1F3FF'];

const readJson = async <T>(file: string): Promise<T> =>
  JSON.parse(await readFile(`node_modules/${file}`, 'utf8'));

/** The table for the emoji picker. */
export async function emojiTable(): Promise<EmojiCategory[]> {
  const sources = await readJson<Source[]>('emoji-datasource/emoji.json');
  const keywords = await readJson<Record<string, string[]>>('emojilib/dist/emoji-en-US.json');
  const files = new Set(await readdir('node_modules/@twemoji/svg'));
  const hasPicture = (unified: string) => files.has(emojiFile(unifiedToNative(unified)).split('/').at(-1)!);

  function entryOf(source: Source): EmojiEntry {
    const native = unifiedToNative(source.unified);
    // An emoji with two people gets the same tone for both.
    const tones = modifiers.flatMap((tone) => {
      const toned = source.skin_variations?.[tone] ?? source.skin_variations?.[`${tone}-${tone}`];
      return toned && hasPicture(toned.unified) ? { unified: toned.unified } : [];
    });
    return {
      name: startCase(source.name),
      unified: source.unified,
      shortName: source.short_name,
      shortNames: source.short_names.length > 1 ? source.short_names : undefined,
      keywords: keywords[native] ?? keywords[native.replaceAll('\ufe0f', '')],
      emoticons: source.texts ?? undefined,
      text: source.text ?? undefined,
      skinVariations: tones.length === modifiers.length ? tones : undefined,
      obsoletes: source.obsoletes,
      obsoletedBy: source.obsoleted_by,
    };
  }

  const shown = sources
    .filter(({ unified }) => hasPicture(unified))
    .sort((a, b) => a.sort_order - b.sort_order);
  return categories.map(([id, name, ...held]): EmojiCategory => ({
    id,
    name,
    emojis: shown.filter(({ category }) => held.some((each) => each === category)).map(entryOf),
  }));
}
