interface Mention {
  /** With its at sign: "@" and a user's id, a mail address, or "here" for everybody. */
  text: string;
  start: number;
  end: number;
}

const guid = String.raw`[\da-fA-F]{8}(?:-[\da-fA-F]{4}){3}-[\da-fA-F]{12}`;
/** Every repetition has a limit, so that no text takes longer than it is long. */
const mailAddress = String.raw`[\w.#$&+\x60/-]{1,64}@(?:[a-zA-Z\d-]{1,63}\.){1,8}[a-zA-Z\d]{1,63}`;
const untouched = String.raw`(?<![\p{L}\p{N}])`;

const mentions = new RegExp(
  String.raw`@(?:\{${guid}\}|${guid})|${untouched}@(?:${mailAddress}|here(?![\p{L}\p{N}]))`,
  'gu',
);

export const isGuid = (id: string): boolean => new RegExp(guid).test(id);

/** The mentions in a text, in their order. */
export function findMentions(text: string): Mention[] {
  if (!text.includes('@')) return [];
  return Array.from(text.matchAll(mentions), ({ 0: found, index }) => ({
    text: found,
    start: index,
    end: index + found.length,
  }));
}
