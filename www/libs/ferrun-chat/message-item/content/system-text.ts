import type { SystemMessageBody } from './bodies.ts';

interface Wording {
  /** The text for a key; the key itself if there is none. */
  t(key: string, parameters?: Record<string, string>): string;
  nameOf(userId: string): string;
}

const visibilities = new Map([
  ['PRIVATE', 'wz_chat.private'],
  ['PUBLIC', 'wz_chat.public'],
]);

/** What a system message says: our text for its code, else the service's own wording, else its fallback. */
export function systemText(body: SystemMessageBody, otherwise: string, { t, nameOf }: Wording): string {
  const { lookupCode, lookupText, fallbackText } = body;
  if (!lookupCode) return fallbackText || otherwise;

  const values = body.data.map((entry) => (entry.startsWith('@') ? nameOf(entry.slice(1)) : entry));
  const visibility = lookupCode === 'conversation-updated-visibility' && visibilities.get(values[1] ?? '');
  if (visibility) values[1] = t(visibility).toLowerCase();

  const key = `wz_chat.${lookupCode}`;
  const text = t(key, Object.fromEntries(values.entries()));
  if (text !== key) return text;
  if (!lookupText) return fallbackText || otherwise;
  // Replaced in one pass, so that a name which looks like a placeholder stays a name.
  return lookupText.replace(
    /\$?\{(\d{1,3})\}/g,
    (placeholder, at: string) => values[Number(at)] ?? placeholder,
  );
}
