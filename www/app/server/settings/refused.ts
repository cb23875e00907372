/** A credential that the server has refused. */
export interface RefusedCredential {
  /** The login name, without any domain part. */
  user: string;
  /** In ms since 1970. */
  invalidAt: number;
  /** Who was refused: 1 the HTTP requests, 2 the web socket, 3 both. */
  type: 1 | 2 | 3;
}

/** How long a refused credential stays unused, in ms. */
const REFUSAL_LASTS = 300_000;

/** A date far ahead is as wrong as an old one: the clock was set back since. */
export function hasExpired(entry: RefusedCredential, now = Date.now()): boolean {
  return !(Math.abs(now - entry?.invalidAt) <= REFUSAL_LASTS);
}

/** Whether any entry was dropped. */
export function dropExpired(cache: Record<string, RefusedCredential>): boolean {
  const expired = Object.keys(cache).filter((key) => hasExpired(cache[key]!));
  for (const key of expired) delete cache[key];
  return expired.length > 0;
}
