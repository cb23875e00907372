export interface EmojiEntry {
  name: string;
  /** Code points in upper-case hexadecimal, joined by "-". */
  unified: string;
  /** The key. */
  shortName: string;
  shortNames?: string[];
  keywords?: string[];
  emoticons?: string[];
  text?: string;
  /** The five toned forms, the lightest first. */
  skinVariations?: { unified: string }[];
  obsoletes?: string;
  obsoletedBy?: string;
}

export interface EmojiCategory {
  id: string;
  name: string;
  emojis: EmojiEntry[];
}

export interface EmojiPick {
  unicode: string;
  native: string;
  isKeyboard: boolean;
}

export const unifiedToNative = (unified: string): string =>
  String.fromCodePoint(...unified.split('-').map((code) => Number.parseInt(code, 16)));

/** The code points of the emoji in a skin tone; 0 is the default form. */
export const inTone = ({ unified, skinVariations }: EmojiEntry, tone: number): string =>
  skinVariations?.[tone - 1]?.unified ?? unified;
