export interface Usage {
  timesClicked: number;
  /** The code sequence as it was picked, with its tone. */
  emojiString: string;
}

const mostFavourites = 21;
const codeSequence = /^1?[\dA-F]{4}(?:-[1E]?[\dA-F]{4})*$/;

const sorted = (list: Usage[]) => list.toSorted((a, b) => b.timesClicked - a.timesClicked);

/** Counts a pick. In a full list, a new emoji takes the last place. */
export function countPick(list: Usage[], emojiString: string): Usage[] {
  if (!list.some((usage) => usage.emojiString === emojiString))
    return [...list.slice(0, mostFavourites - 1), { timesClicked: 1, emojiString }];
  const counted = (usage: Usage) => ({ timesClicked: usage.timesClicked + 1, emojiString });
  return sorted(list.map((usage) => (usage.emojiString === emojiString ? counted(usage) : usage)));
}

/** The entries of a stored value that can be shown. */
export function asUsage(stored: unknown): Usage[] {
  const isUsage = (entry?: Usage) =>
    Number.isInteger(entry?.timesClicked) && codeSequence.test(entry!.emojiString);
  return Array.isArray(stored) ? sorted(stored.filter(isUsage)).slice(0, mostFavourites) : [];
}

export const skinTones = [0, 1, 2, 3, 4, 5];

export const asTone = (stored: unknown): number => skinTones.find((tone) => tone === stored) ?? 0;
