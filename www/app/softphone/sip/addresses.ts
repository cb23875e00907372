/** The host of an address that was a `tel:` URI. No real host ends so. */
const HOST = 'tel.invalid';

const ADDRESS_LINES = /^(?:from|f|to|t|contact|m|refer-to|r|p-asserted-identity)\s*:.*$/gim;

const BARE_NAME = /^([\w-]+\s*:)\s*(?!sips?:)([^"<\s][^<]*)(?=<)/i;
const NEEDS_QUOTES = /[^\w\s.!%*+`'~-]/;
const USER = /(?<=\bsips?:)[^@:<>]*(?=@)/gi;
const NOT_IN_USER = /[^\w.!~*'()&=+$,;?/%-]/gu;

const asSip = (number: string): string => `sip:${number}@${HOST};user=phone`;

/**
 * Makes the addresses in a message readable for the library. It takes flawless `sip:` URIs only, and drops a message
 * with any other: nobody would get an answer, and the phone wouldn't ring.
 */
export function mendAddresses(message: string): string {
  const [head] = message.split('\r\n\r\n', 1);
  const read = head!
    .replace(/^([A-Z]+) tel:(\S+)/, (_, method, number: string) => `${method} ${asSip(number)}`)
    .replace(ADDRESS_LINES, (line) =>
      line
        .replace(/<tel:([^<>]+)>/gi, (_, number: string) => `<${asSip(number)}>`)
        .replace(/^([\w-]+\s*:\s*)tel:([^;,\s]+)/i, (_, name, number: string) => `${name}<${asSip(number)}>`)
        .replace(BARE_NAME, (start, header: string, name: string) =>
          NEEDS_QUOTES.test(name) ? `${header} ${JSON.stringify(name.trim())} ` : start,
        )
        .replace(USER, (user) => user.replace(NOT_IN_USER, encodeURIComponent) || 'anonymous'),
    );
  return read + message.slice(head!.length);
}

/** Puts the `tel:` URIs back into a message that leaves: the other side gets them as it wrote them. */
export function restoreTelUris(message: string): string {
  return message.replace(/sip:([^@\s<>]+)@tel\.invalid;user=phone/g, 'tel:$1');
}

/** The number in an address, without the parameters that may follow it (`;phone-context=`). */
export function numberIn({ user }: { user?: string | null }): string {
  return user?.split(';')[0] ?? '';
}

export const isTelUri = ({ host }: { host: string }): boolean => host === HOST;
