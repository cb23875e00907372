export const escapeRegExp = (text: string): string => text.replace(/[.*+?^${}()|[\]\\]/g, '\\$&');

export const removeTrailingNewLine = (text: string): string => text.trimEnd();

/** How long a text is inside JSON. */
export const getQuotedBodyLength = (text: string): number => JSON.stringify(text).length - 2;

/** Cuts at a blank where there is one, and never inside a character or its escape. Nothing for a text that fits. */
export function shortenQuoteMessageCiteBody(limit: number, text: string): string | undefined {
  if (text.length <= limit) return undefined;
  const blank = startOf(text, limit + 1).lastIndexOf(' ');
  return `${blank < 0 ? startOf(text, limit) : text.slice(0, blank)}...`;
}

/** How long a reply's own words may be, as a length of JSON. */
export const replyLimit = 764;
/** So much is always left for what a reply cites. */
const shortestCite = 47;

/** What a reply with these words cites, as far as there is room for it. */
export function citeBeside(words: string, cited: string): string {
  const room = shortestCite + Math.max(0, replyLimit - getQuotedBodyLength(words));
  return shortenQuoteMessageCiteBody(room, cited) ?? cited;
}

/** As many whole characters as fit into that length of JSON. */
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

/** A text in a `$Filter`. Ids may be another member's input: they must not end their quotes, nor the parameter. */
export const filterText = (text: string): string => `'${encodeURIComponent(text.replaceAll("'", "''"))}'`;

/** Pages without TLS have no `randomUUID`. */
export const newUuid = (): string =>
  '10000000-1000-4000-8000-100000000000'.replace(/[018]/g, (digit) => {
    const [random] = crypto.getRandomValues(new Uint8Array(1));
    return (Number(digit) ^ (random! & (15 >> (Number(digit) / 4)))).toString(16);
  });

/** For marker ids. */
export const slugify = (text: unknown): string => String(text).replaceAll(' ', '-').toLowerCase();
