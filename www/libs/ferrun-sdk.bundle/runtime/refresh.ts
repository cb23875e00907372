import type { Token } from './authentication.ts';

/*
 * The service accepts each refresh token once and answers with the next one. If the same token is sent again it
 * is refused, and a refused refresh signs the user out. So this module remembers for all what has replaced each
 * token: the login, the app and the transport each have an authentication service of their own.
 */

/** The new token for each refresh token that was exchanged. */
const spent = new Map<string, Token>();
const running = new Map<string, Promise<Token>>();

/** The latest token that has come from this one by renewals. If there was none, the token itself. */
export function newestOf(token: Token): Token {
  const next = spent.get(token.refresh_token);
  return next ? newestOf(next) : token;
}

/**
 * Renews the latest token that has come from the given one. All callers share the same renewal, which ends when
 * the new token is stored.
 */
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
  // If the service gives out a former token again, it also accepts that again.
  spent.delete(renewed.refresh_token);
  try {
    return await store(renewed);
  } finally {
    // Also if the new token could not be stored, as the old one is no longer valid.
    if (renewed.refresh_token !== newest.refresh_token) spent.set(newest.refresh_token, renewed);
  }
}

/** Only one window at a time: they share the store, and the second one finds the first one's token there. */
async function inTurn(work: () => Promise<Token>): Promise<Token> {
  const locks = globalThis.navigator?.locks;
  if (!locks) return work();
  return locks.request('@vorlund/token', async () => {
    // Values stored by one window appear in the others only some ms later.
    await new Promise((resolve) => setTimeout(resolve, 100));
    return work();
  });
}
