import { cbc } from '@noble/ciphers/aes.js';
import { unzipSync } from 'fflate';
import { LOG } from '../../core/log.ts';
import { convertBase64StringToBinary } from '../../core/text/bytes.ts';
import { fromJson } from '../../core/utils/records.ts';
import { COMMS } from '../../server/http/index.ts';
import { readContacts } from '../contacts/record.ts';
import type { ContactFull } from '../contacts/types.ts';

const TAG = 'DirectoryDownloader';

/** How long the download may take, in ms. */
const TIMEOUT = 20_000;

const ENTRY = 'contacts.json';

/** Server and clients share this vector; the key comes with each file. */
const iv = Uint8Array.from([
  0xf7, 0xe3, 0xb9, 0x5c, 0x1d, 0xa8, 0x64, 0x2e, 0x9b, 0xc7, 0x30, 0x5f, 0xa1, 0xd8, 0xe6, 0x4b,
]);

/** How the download of a directory's file ended. The softphone's stack gives the same codes. */
export const DirectoryResult = {
  OK: 0,
  FAILED_MISSING_PARAMS: 1,
  FAILED_UNKNOWN: 2,
  FAILED_EMPTY_RESPONSE: 3,
  FAILED_NOT_FOUND: 4,
  FAILED_SERVER_CONNECT_FAILED: 5,
  FAILED_DIRECTORY_SERVER_AUTH_FAILED: 6,
  FAILED_WRONG_PASSWORD: 7,
  FAILED_ZIP_ERROR: 8,
  FAILED_PARSING_ERROR: 9,
} as const;

/** Why there is no directory file. */
export class DirectoryFailure extends Error {
  readonly code: number;

  constructor(code: number, reason: string) {
    super(`${reason} (${code})`);
    this.code = code;
  }
}

/** Downloads the directory's file where there is no native stack to do it. */
export const DirectoryDownloader = {
  /** Gives everybody whom the file names. Rejects with a `DirectoryFailure`. */
  async download(url: string, authorization: string, key?: string): Promise<ContactFull[]> {
    const start = performance.now();
    LOG.i(TAG, `download(${url}, ${Boolean(authorization)}, ${Boolean(key)})`);
    const bytes = await intDownload(url, authorization);
    const records = unzip(key ? decrypt(bytes, key) : bytes);
    if (!Array.isArray(records)) {
      const code = records ? DirectoryResult.FAILED_UNKNOWN : DirectoryResult.FAILED_PARSING_ERROR;
      throw new DirectoryFailure(code, 'The file holds no list of contacts');
    }
    const contacts = readContacts(records);
    const time = Math.round(performance.now() - start);
    LOG.i(TAG, `download() has ${contacts.length} contacts after ${time} ms`);
    return contacts;
  },

  intDownload,
  decrypt,
  unzip,
};

async function intDownload(url: string, authorization: string): Promise<Uint8Array> {
  const request = COMMS.newRequest();
  const unreached = (reason: unknown) =>
    new DirectoryFailure(
      DirectoryResult.FAILED_SERVER_CONNECT_FAILED,
      `The file can't be fetched: ${reason}`,
    );
  try {
    await COMMS.openXHR(request, 'GET', url);
  } catch (error) {
    throw unreached(error);
  }
  request.timeout = TIMEOUT;
  request.responseType = 'arraybuffer';
  if (authorization) request.setRequestHeader('Authorization', authorization);
  request.setRequestHeader('Accept', 'application/octet-stream');
  await COMMS.sendXHR(request);
  // Status 0 means that there was no answer, whatever the reason.
  if (!request.status) throw unreached('no answer');
  if (request.status !== 200) {
    throw new DirectoryFailure(DirectoryResult.FAILED_NOT_FOUND, `The server answered ${request.status}`);
  }
  const body = new Uint8Array((request.response as ArrayBuffer | null) ?? []);
  if (!body.length) throw new DirectoryFailure(DirectoryResult.FAILED_EMPTY_RESPONSE, 'The file is empty');
  return body;
}

/** `key` is Base64. */
function decrypt(bytes: Uint8Array, key: string): Uint8Array {
  try {
    const plain = cbc(convertBase64StringToBinary(key), iv).decrypt(bytes);
    if (plain.length) return plain;
  } catch {
    // Wrong padding shows that the key doesn't belong to this file.
  }
  throw new DirectoryFailure(
    DirectoryResult.FAILED_WRONG_PASSWORD,
    `${bytes.length} bytes can't be decrypted`,
  );
}

/** Gives the content of the archive's only file. */
function unzip(bytes: Uint8Array): unknown {
  try {
    const entry = unzipSync(bytes, { filter: ({ name }) => name === ENTRY })[ENTRY];
    if (!entry) throw new Error(`there is no ${ENTRY}`);
    const value = fromJson(new TextDecoder().decode(entry));
    if (value === undefined) throw new Error('it holds no JSON');
    return value;
  } catch (error) {
    throw new DirectoryFailure(DirectoryResult.FAILED_ZIP_ERROR, `The archive can't be read: ${error}`);
  }
}
