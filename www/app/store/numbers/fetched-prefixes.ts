import { LOG } from '../../core/log.ts';
import { checkHasResultMember } from '../../server/errors.ts';
import { answerTo } from '../../server/ahead.ts';
import { SERVICES } from '../../server/services/index.ts';

const TAG = 'dialer';
const PREFIX_ATTEMPTS = 3;

/** By node: what is dialled before the extensions of the call server's other nodes. */
type Prefixes = Readonly<Record<string, string>>;

let prefixes: Prefixes = {};

/** The prefixes as they are known. Only a forced call asks the server, and a failure leaves them as they were. */
export function getPeerPrefixes(force?: unknown, cachedOnly?: false): Promise<Prefixes>;
export function getPeerPrefixes(force: unknown, cachedOnly: true): Prefixes;
export function getPeerPrefixes(force?: unknown, cachedOnly = false): Prefixes | Promise<Prefixes> {
  if (cachedOnly) return prefixes;
  return force ? fetchPrefixes() : Promise.resolve(prefixes);
}

async function fetchPrefixes(attempt = 1): Promise<Prefixes> {
  try {
    const reply = await answerTo(SERVICES.getPeerDialPrefixes);
    const pairs = checkHasResultMember<{ name: string; value: string }[]>(reply, 'nameValues');
    prefixes = Object.fromEntries(pairs.map(({ name, value }) => [name, value]));
    LOG.i(TAG, `getPeerPrefixes() current PNIs: ${JSON.stringify(prefixes)}`);
  } catch {
    if (attempt < PREFIX_ATTEMPTS) return fetchPrefixes(attempt + 1);
    LOG.w(
      TAG,
      `Failed to Fetch getPeerPrefixes, maximum retry attempts reached. Attempt number = ${attempt}`,
    );
  }
  return prefixes;
}
