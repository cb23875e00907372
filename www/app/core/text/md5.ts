import { md5 } from '@noble/hashes/legacy.js';
import { bytesToHex, utf8ToBytes } from '@noble/hashes/utils.js';

/** The MD5 digest in hexadecimal digits. Servers, stored files and logs use it as a short name for a longer text. */
export const md5Of = (text: string): string => bytesToHex(md5(utf8ToBytes(text)));
