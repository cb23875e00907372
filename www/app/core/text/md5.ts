import { md5 } from '@noble/hashes/legacy.js';
import { bytesToHex, utf8ToBytes } from '@noble/hashes/utils.js';

/** In hexadecimal digits: the short names by which servers, stored files and logs know longer texts. */
export const md5Of = (text: string): string => bytesToHex(md5(utf8ToBytes(text)));
