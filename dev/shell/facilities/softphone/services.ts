/*
 * Carries out the app's requests that need the network but no call: fetching a redirect's
 * configuration, testing whether a server answers, and loading the directory. Each handler fetches
 * and then reports by an event, also when the server can't be reached. The directory is downloaded
 * as a whole and kept in `rest`, from which the app draws batch after batch.
 */
import { cbc } from '@noble/ciphers/aes.js';
import { hexToBytes } from '@noble/hashes/utils.js';
import { unzipSync } from 'fflate';
import { E, emit, M, P, type Asked, type Handlers } from './wire.ts';

// The stack's services besides calls: it requests addresses, and fetches the directory's file.

const [REDIRECT_UNREACHED, REDIRECT_REFUSED, SERVER_UNREACHED] = [11, 15, 32];
const directoryCodes = { ok: 0, notFound: 4, unreached: 5, unreadable: 8 };
const BATCH = 2000;
const iv = hexToBytes('F7E3B95C1DA8642E9BC7305FA1D8E64B');

interface Contact {
  id: string;
  firstName?: string;
  lastName?: string;
}

/** The contacts of the file that the app hasn't got yet. */
let rest: Contact[] | undefined;

/**
 * Only a missing answer becomes undefined; an HTTP error keeps its response. The callers tell
 * "unreached" from "refused" by this.
 */
const ask = (url = '', init?: RequestInit) => fetch(url, init).catch(() => undefined);

export const serviceHandlers: Handlers = {
  async [M.redirect]({ [P.url]: url }) {
    const response = await ask(url);
    if (response?.ok) return emit(E.redirected, { [P.url]: url, [P.config]: await response.text() });
    // A 404 is reported as refused with status 404, a failed connection as unreached with status
    // 0.
    const reason = response ? REDIRECT_REFUSED : REDIRECT_UNREACHED;
    emit(E.notRedirected, { [P.integer]: reason, [P.httpStatus]: response?.status ?? 0, [P.url]: url });
  },
  async [M.test]({ [P.url]: url }) {
    // `fetch` needs an http address for the same server. Any response, even an error status,
    // proves that it is reachable.
    const response = await ask(url?.replace(/^ws:/, 'http:'));
    const reason = response ? 0 : SERVER_UNREACHED;
    emit(E.tested, { [P.integer]: reason, [P.httpStatus]: response?.status ?? 0, [P.url]: url });
  },
  async [M.directory](asked, isRefused) {
    // In place of an address, this word asks for the next batch. If none is left, no event is
    // sent.
    if (asked[P.url] === 'continueParsing') return handOverBatch();
    const code = isRefused ? directoryCodes.unreached : await download(asked);
    if (code) emit(E.directory, { [P.integer]: code, [P.flag]: true, [P.paused]: false, [P.count]: 0 });
    else handOverBatch();
  },
};

async function download({
  [P.url]: url,
  [P.text]: authorization,
  [P.password]: key,
}: Asked): Promise<number> {
  const response = await ask(url, { headers: authorization ? { authorization } : {} });
  if (!response?.ok) return response ? directoryCodes.notFound : directoryCodes.unreached;
  // A wrong key, a damaged archive, a missing "contacts.json" or bad JSON all end in `unreadable`.
  // `rest` is assigned last, so it then keeps its former content.
  try {
    const bytes = new Uint8Array(await response.arrayBuffer());
    const secret = Uint8Array.from(atob(key ?? ''), (letter) => letter.charCodeAt(0));
    const file = unzipSync(key ? cbc(secret, iv).decrypt(bytes) : bytes)['contacts.json'];
    rest = [...JSON.parse(new TextDecoder().decode(file))];
    return directoryCodes.ok;
  } catch {
    return directoryCodes.unreadable;
  }
}

/** Hands the next batch over, when the app asks for it. */
function handOverBatch(): void {
  if (!rest) return;
  // `splice` takes the rows out of `rest`. With 4500 contacts the batches are 2000, 2000 and 500,
  // and the last one has the flag set and isn't paused. An empty directory gives one finished
  // batch with the count 0.
  const rows = rest.splice(0, BATCH).map((value) => {
    const { id, firstName, lastName } = value;
    return { id, value, liteContact: { id, firstName, lastName } };
  });
  if (!rest.length) rest = undefined;
  const progress = { [P.flag]: !rest, [P.paused]: Boolean(rest), [P.count]: rows.length };
  emit(E.directory, { [P.integer]: directoryCodes.ok, ...progress, [P.list]: rows });
}
