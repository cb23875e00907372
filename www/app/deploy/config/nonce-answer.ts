import { sha256 } from '@noble/hashes/sha2.js';
import { utf8ToBytes } from '@noble/hashes/utils.js';

/** Shows a redirect server that this is a client: the first 32 bits of the hash of both, modulo 10,000. */
export function nonceAnswer(nonce: string, constant: string): number {
  const hash = sha256(utf8ToBytes(nonce + constant));
  return new DataView(hash.buffer, hash.byteOffset).getUint32(0) % 10_000;
}
