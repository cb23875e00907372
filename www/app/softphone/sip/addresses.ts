/** The host of an address that was a `tel:` URI. No real host ends so. */
const HOST = 'tel.invalid';

const ADDRESS_LINES = /^(?:from|to|contact|refer-to|p-asserted-identity):.*$/gim;

const BARE_NAME = /^([\w-]+\s*:)\s*(?!sips?:)([^"<\s][^<]*)(?=<)/i;
const NEEDS_QUOTES = /[^\w\s.!%*+`'~-]/;
const USER = /(?<=\bsips?:)[^@:<>]*(?=@)/gi;
const NOT_IN_USER = /[^\w.!~*'()&=+$,;?/%-]/gu;

const asSip = (number: string): string => `sip:${number}@${HOST};user=phone`;

/**
 * Rewrites the addresses in a message's head for the library, which drops a message with anything but well-formed
 * `sip:` URIs: the phone wouldn't ring.
 */
export function mendAddresses(head: string): string {
  return head
    .replace(/^([A-Z]+) tel:(\S+)/, (_, method, number: string) => `${method} ${asSip(number)}`)
    .replace(ADDRESS_LINES, (line) =>
      line
        .replace(/^(To:.*<)sips:([^<>]+)/i, '$1sip:$2;was=sips')
        .replace(/<tel:([^<>]+)>/gi, (_, number: string) => `<${asSip(number)}>`)
        .replace(/^([\w-]+\s*:\s*)tel:([^;,\s]+)/i, (_, name, number: string) => `${name}<${asSip(number)}>`)
        .replace(BARE_NAME, (start, header: string, name: string) =>
          NEEDS_QUOTES.test(name) ? `${header} ${JSON.stringify(name.trim())} ` : start,
        )
        .replace(USER, (user) => user.replace(NOT_IN_USER, encodeURIComponent) || 'anonymous'),
    );
}

/** Puts the other schemes back into a message that leaves: the other side gets its addresses as it wrote them. */
export function restoreAddresses(message: string): string {
  return message
    .replace(/sip:([^@\s<>]+)@tel\.invalid;user=phone/g, 'tel:$1')
    .replace(/sip:([^\s<>]+);was=sips/g, 'sips:$1');
}

/** The number in an address, without the parameters that may follow it (`;phone-context=`). */
export function numberIn({ user }: { user?: string | null }): string {
  return user?.split(';')[0] ?? '';
}

export const isTelUri = ({ host }: { host: string }): boolean => host === HOST;
