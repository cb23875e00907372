export const escapeRegExp = (text: string): string => text.replace(/[.*+?^${}()|[\]\\]/g, '\\$&');

export const removeTrailingNewLine = (text: string): string => text.trimEnd();

/** The length of a text inside JSON. */
export const getQuotedBodyLength = (text: string): number => JSON.stringify(text).length - 2;

/** Shortens a text, at a blank if possible, and never inside a character or its escape. Undefined for one that fits. */
export function shortenQuoteMessageCiteBody(limit: number, text: string): string | undefined {
  if (text.length <= limit) return undefined;
  const blank = startOf(text, limit + 1).lastIndexOf(' ');
  return `${blank < 0 ? startOf(text, limit) : text.slice(0, blank)}...`;
}

/** How long a reply's own words may be, as a length of JSON. */
export const replyLimit = 764;
/** The room that what a reply cites always has. */
const shortestCite = 47;

/** The part of the cited text that has room beside a reply's own words. */
export function citeBeside(words: string, cited: string): string {
  const room = shortestCite + Math.max(0, replyLimit - getQuotedBodyLength(words));
  return shortenQuoteMessageCiteBody(room, cited) ?? cited;
}

/** As many whole characters of the text as fit into that length of JSON. */
function startOf(text: string, length: number): string {
  let start = '';
  let room = length;
  for (const character of text) {
    room -= getQuotedBodyLength(character);
    if (room < 0) break;
    start += character;
  }
  return start;
}

/**
 * Quotes a text for a `$Filter`. Ids may be another member's input: they must not end their quotes, nor the parameter.
 */
export const filterText = (text: string): string => `'${encodeURIComponent(text.replaceAll("'", "''"))}'`;

/** A random UUID. Pages without TLS have no `randomUUID`. */
export const newUuid = (): string =>
  '10000000-1000-4000-8000-100000000000'.replace(/[018]/g, (digit) => {
    const [random] = crypto.getRandomValues(new Uint8Array(1));
    return (Number(digit) ^ (random! & (15 >> (Number(digit) / 4)))).toString(16);
  });

/** A text as part of an id in `data-e2e`. */
export const slugify = (text: unknown): string => String(text).replaceAll(' ', '-').toLowerCase();
