import { roof } from '../core/roof.ts';
import { msSince, pause } from '../core/utils/waiting.ts';
import { build } from '../core/build.ts';
import { kivo } from '../core/kivo.ts';
import { LOG } from '../core/log.ts';
import { toBase64 } from '../core/text/bytes.ts';
import { hashStr } from '../core/text/hash.ts';
import { md5Of } from '../core/text/md5.ts';
import { COMMS } from '../server/http/index.ts';
import { credentialFor } from '../server/http/server.ts';
import { credentialRefused } from '../server/http/unauthorised.ts';
import { isPasswordValidAuth } from '../server/settings/validity.ts';
import { DATASTORE, type CachedImage } from './datastore.ts';

const TAG = 'ImageCache';

/** The pause before a failed picture is requested again, and the longest wait for one, in ms. */
const RETRY_AFTER = 60_000;
const TIMEOUT = 30_000;
/**
 * The tolerated clock skew, in ms. If this computer's clock is ahead of the server's, a picture that has changed since
 * its download would count as known. In return, a picture that changed shortly before its download is fetched again at
 * each start.
 */
const AHEAD = 3 * 3_600_000;

/** One transparent pixel: the picture of people without a picture address. */
const NO_ADDRESS =
  'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAQAAAC1HAwCAAAAC0lEQVQYV2NgYAAAAAMAAWgmWQ0AAAAASUVORK5CYII=';

export interface ImageOptions {
  /** Whether to ask the server if the stored picture is still the latest. */
  refetch?: boolean;
  /** Called with the stored picture while the server is asked. */
  onProgress?: (dataUrl: string) => void;
  /** Ends the wait. The download ends too when nobody else waits for it. */
  signal?: AbortSignal | undefined;
}

/** A download under way, shared by all who ask for its address. */
interface Download {
  picture: Promise<string>;
  controller: AbortController;
  waiting: number;
}

const downloads = new Map<string, Download>();
/** The database reads under way, by hash: a chat may request the same picture a hundred times at once. */
const reads = new Map<string, Promise<CachedImage | null>>();

/** The hashes of pictures that were stored under a name: an address book hands all of them over at each reading. */
const named = new Map<string, number>();

/** Pictures by their addresses, as data URLs: from the server once, from the local database afterwards. */
export const IMAGE_CACHE = {
  get: (address: string, options?: ImageOptions): Promise<string> => get(address, options),
  /** Gives a picture of the team channels' service, which takes its own token. */
  davavaGet: (address: string, options?: ImageOptions): Promise<string> => get(address, options, true),
  getCachedImage,

  /** `name` identifies a picture without an address, such as one from the device's address book. */
  async setCachedImageFromHash(name: string, dataUrl: string): Promise<void> {
    const hash = hashStr(dataUrl);
    if (named.get(name) === hash) return;
    await DATASTORE.setCachedImage(md5Of(name), dataUrl);
    named.set(name, hash);
  },

  async remove(address: string): Promise<void> {
    if (!address) return;
    downloads.get(address)?.controller.abort();
    named.delete(address);
    await DATASTORE.deleteCachedImage(md5Of(address));
  },

  clear(): Promise<void> {
    abortAll();
    named.clear();
    return DATASTORE.clearCachedImages();
  },

  /** Trims the stored pictures to those of the given addresses. */
  async init(addresses?: readonly string[]): Promise<void> {
    const keep = new Set<string>();
    for (const [position, address] of (addresses ?? []).entries()) {
      keep.add(md5Of(address));
      // A pause now and then, as tens of thousands of addresses would keep the page busy.
      if (position % 500 === 499) await pause(0);
    }
    await DATASTORE.initCachedImages(addresses && keep);
    named.clear();
  },
};

/** Rejects when there is no picture. */
async function get(address: string, options: ImageOptions = {}, davava = false): Promise<string> {
  const { refetch = false, onProgress, signal } = options;
  if (!address) return NO_ADDRESS;
  const stored = await read(md5Of(address));
  signal?.throwIfAborted();
  const canAsk = /^https?:/i.test(address) && !kivo.app.launchedWithoutServer;
  if (stored?.dataUrl && !(refetch && canAsk)) return stored.dataUrl;
  if (!canAsk || isRecentFailure(stored)) throw new Error(`No picture for ${address}`);
  if (stored?.dataUrl) onProgress?.(stored.dataUrl);
  return join(downloads.get(address) ?? start(address, stored, davava), signal);
}

function read(hash: string): Promise<CachedImage | null> {
  const known = reads.get(hash);
  if (known) return known;
  const reading = DATASTORE.getCachedImage(hash).finally(() => reads.delete(hash));
  reads.set(hash, reading);
  return reading;
}

/** The stored picture, without asking anybody; the empty text when there is none. */
async function getCachedImage(address: string): Promise<string> {
  const stored = await DATASTORE.getCachedImage(md5Of(address)).catch(() => null);
  return stored?.dataUrl ?? '';
}

function isRecentFailure(stored: CachedImage | null): boolean {
  return stored?.dataUrl === '' && msSince(stored.lastSaveTime) <= RETRY_AFTER;
}

function start(address: string, stored: CachedImage | null, davava: boolean): Download {
  const controller = new AbortController();
  const picture = fetchPicture(address, stored, davava, controller.signal);
  const download = { picture, controller, waiting: 0 };
  const leave = () => {
    if (downloads.get(address) === download) downloads.delete(address);
  };
  // Once this download has ended, the next request for the address starts a new one.
  controller.signal.addEventListener('abort', leave);
  picture.then(leave, leave);
  downloads.set(address, download);
  return download;
}

function join(download: Download, signal?: AbortSignal): Promise<string> {
  download.waiting++;
  if (!signal) return download.picture;
  return new Promise((resolve, reject) => {
    const leave = () => {
      reject(signal.reason);
      if (--download.waiting === 0) download.controller.abort();
    };
    signal.addEventListener('abort', leave);
    const stay = () => signal.removeEventListener('abort', leave);
    download.picture.finally(stay).then(resolve, reject);
  });
}

function abortAll(): void {
  for (const { controller } of downloads.values()) controller.abort();
}

async function fetchPicture(
  address: string,
  stored: CachedImage | null,
  davava: boolean,
  signal: AbortSignal,
): Promise<string> {
  // Only the account's own server may see its password: the address comes from the directory's data.
  const own = davava ? '' : credentialFor(address);
  const auth = davava ? roof.pictureCredentialFor(address) : own;
  if (own && (kivo.app.authFailed || !isPasswordValidAuth(auth, 1))) {
    throw new Error(`The server has refused the account: not asking for ${address}`);
  }
  const known = stored?.dataUrl ?? '';
  const answer = await ask(address, auth, known ? stored!.lastSaveTime : undefined, signal);
  signal.throwIfAborted();
  if (answer.status === 304 && known) return known;
  const dataUrl = answer.status === 200 ? toDataUrl(answer, address) : '';
  // Stored before the download ends, so that whoever has just found nothing in the store still joins it.
  if (dataUrl || !known) await DATASTORE.setCachedImage(md5Of(address), dataUrl).catch(() => {});
  if (answer.status === 401 && own) {
    credentialRefused({ auth, address: () => address });
    // The other downloads under way would be refused as well.
    if (!isPasswordValidAuth(auth, 1)) abortAll();
  }
  if (dataUrl || known) return dataUrl || known;
  LOG.d(TAG, `downloadFailed -> (status: ${answer.status}) for ${address}`);
  throw new Error(`No picture at ${address}`);
}

/** Settles when the request has ended, however it ended. Status 0 means that there was no answer. */
async function ask(
  address: string,
  auth: string,
  since: number | undefined,
  signal: AbortSignal,
): Promise<XMLHttpRequest> {
  const request = COMMS.newRequest();
  await COMMS.openXHR(request, 'GET', address);
  request.responseType = 'arraybuffer';
  request.timeout = TIMEOUT;
  if (auth) request.setRequestHeader('Authorization', auth);
  if (since) request.setRequestHeader('If-Modified-Since', new Date(since - AHEAD).toUTCString());
  request.setRequestHeader('Cache-Control', 'no-cache');
  if (build.disableXhrCaching) request.setRequestHeader('Pragma', 'no-cache');
  await COMMS.sendXHR(request, undefined, signal);
  return request;
}

/** Gives the empty text if the answer is no picture, such as a login page in its place. */
function toDataUrl(answer: XMLHttpRequest, address: string): string {
  const type = answer.getResponseHeader('Content-Type')?.split(';')[0]!.trim() || typeByName(address);
  const bytes = new Uint8Array(answer.response as ArrayBuffer);
  if (!/^(image\/[\w.+-]+|application\/octet-stream)$/i.test(type) || !bytes.length) return '';
  return `data:${type};base64,${toBase64(bytes)}`;
}

export function typeByName(address: string): string {
  const file = address.split(/[?#]/)[0]!.split('/').at(-1)!;
  const extension = file.includes('.') ? file.split('.').at(-1)!.toLowerCase() : 'jpeg';
  return `image/${extension === 'jpg' ? 'jpeg' : extension}`;
}
