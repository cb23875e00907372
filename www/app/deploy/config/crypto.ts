import { cbc } from '@noble/ciphers/aes.js';
import { sha256 } from '@noble/hashes/sha2.js';
import { utf8ToBytes } from '@noble/hashes/utils.js';
import { LOG } from '../../core/log.ts';
import { isObject } from '../../core/utils/records.ts';
import { convertBase64StringToBinary } from '../../core/text/bytes.ts';

const IV_LENGTH = 16;
/** "Mon, 04 Jan 2027 08:30:17 GMT" */
const DATE_LENGTH = 29;
const MINUTE = 60_000;

/**
 * Opens what a configuration server has sealed for the owner of the token; null when it can't be opened.
 * The key holds the minute of the answer's Date header, or the one before: the server may have sealed it just
 * before the minute ended.
 */
export function decryptResponse(
  sealed: unknown,
  api: string,
  date: string | null,
  token: string,
  nonce: unknown,
): Record<string, unknown> | null {
  if (typeof sealed !== 'string' || !sealed || typeof nonce !== 'string' || date?.length !== DATE_LENGTH) {
    LOG.e(
      'deployu',
      `decryptResponse() failed to decrypt! length: ${String(sealed).length}, nonce: ${Boolean(nonce)}, date: ${date}`,
    );
    return null;
  }
  const open = (time: string) => {
    const key = sha256(utf8ToBytes(api + time.replace(/\d\d GMT$/, '00 GMT') + token + nonce));
    return decrypt(sealed, key);
  };
  const opened = open(date);
  if (opened) return opened;
  LOG.d('deployu', `decryptResponse() failed to decrypt - re-trying with different key (${sealed.length})`);
  const openedLater = open(new Date(Date.parse(date) - MINUTE).toUTCString());
  if (!openedLater) LOG.e('deployu', 'decryptResponse() failed to decrypt - unable to decrypt!');
  return openedLater;
}

function decrypt(sealed: string, key: Uint8Array): Record<string, unknown> | null {
  try {
    const bytes = convertBase64StringToBinary(sealed);
    const iv = bytes.subarray(0, IV_LENGTH);
    const text = unpadded(cbc(key, iv, { disablePadding: true }).decrypt(bytes.subarray(IV_LENGTH)));
    const value: unknown = JSON.parse(new TextDecoder('utf-8', { fatal: true }).decode(text));
    // With a wrong key, the text may happen to be JSON all the same, such as a number.
    return isObject(value) ? value : null;
  } catch {
    return null;
  }
}

/** Takes off the padding, in which servers differ. A last byte that can't be its length belongs to the text. */
function unpadded(bytes: Uint8Array): Uint8Array {
  const length = bytes.at(-1) ?? 0;
  return length > IV_LENGTH ? bytes : bytes.subarray(0, bytes.length - length);
}
