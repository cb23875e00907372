import type { Token } from './authentication.ts';

/*
 * The service takes each refresh token once and answers with the next. A second send of the same one is
 * refused, and a refused refresh signs the user out. So what became of each token is known to the whole
 * module: the login, the app and the transport each have an authentication service of their own.
 */

/** What came of each refresh token that was exchanged. */
const spent = new Map<string, Token>();
const running = new Map<string, Promise<Token>>();

/** The youngest of a token's line: the token itself while it is unspent. */
export function newestOf(token: Token): Token {
  const next = spent.get(token.refresh_token);
  return next ? newestOf(next) : token;
}

/** Exchanges the newest of a token's line, once for all who ask meanwhile. Ends when the new one is stored. */
export function renew(
  token: Token,
  exchange: (newest: Token) => Promise<Token>,
  store: (renewed: Token) => Promise<Token>,
): Promise<Token> {
  const newest = newestOf(token);
  const key = newest.refresh_token;
  const renewal =
    running.get(key) ??
    inTurn(() => exchangeAndStore(newest, exchange, store)).finally(() => running.delete(key));
  running.set(key, renewal);
  return renewal;
}

async function exchangeAndStore(...[newest, exchange, store]: Parameters<typeof renew>): Promise<Token> {
  const renewed = await exchange(newest);
  // A service that hands one out once more also takes it once more.
  spent.delete(renewed.refresh_token);
  try {
    return await store(renewed);
  } finally {
    // Even if the new one could not be stored: the old one is dead.
    if (renewed.refresh_token !== newest.refresh_token) spent.set(newest.refresh_token, renewed);
  }
}

/** Windows of one profile share the store: the second to come finds the first one's token there. */
async function inTurn(work: () => Promise<Token>): Promise<Token> {
  const locks = globalThis.navigator?.locks;
  if (!locks) return work();
  return locks.request('@vorlund/token', async () => {
    // What one window stores shows in the others only some milliseconds later.
    await new Promise((resolve) => setTimeout(resolve, 100));
    return work();
  });
}
