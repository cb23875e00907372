const symbol = /[©®\u2000-\u3300\u{1f000}-\u{1fbff}]/u;

const getFirstName = (name: string): string => name.split(' ').slice(0, -1).join(' ') || name;
const getLastName = (name: string): string => (name.includes(' ') ? name.split(' ').at(-1)! : '');

/** The first character of a text, or the whole symbol with which it begins. */
function setEmojiInitials(text: string): string {
  const found = symbol.exec(text);
  return found?.index === 0 ? found[0] : text.charAt(0);
}

export const getInitials = (name = ''): string =>
  (setEmojiInitials(getFirstName(name)) + setEmojiInitials(getLastName(name))).toUpperCase();

/** The class of a user's colour, one of six: by the id's length, or by its first number. */
export function getAvatarClassById(id = '', byDigits = false): string {
  return `bg-${(byDigits ? Number(/\d+/.exec(id)?.[0] ?? 0) : id.length) % 6}`;
}
