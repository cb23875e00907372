import { createCipheriv, randomBytes } from 'node:crypto';
import { promisify } from 'node:util';
import { crc32, deflateRaw, type ZlibOptions } from 'node:zlib';
import type { Company } from './company.ts';
import { changedSince, contactRecord, removals, stampOf } from './directory.ts';

const deflate = promisify<Buffer, ZlibOptions, Buffer>(deflateRaw);

/** The initialisation vector that server and clients share. The key is new for each download. */
const iv = Buffer.from('F7E3B95C1DA8642E9BC7305FA1D8E64B', 'hex');

export interface DirectoryFile {
  /** The directory's revision when the file was written. */
  revision: number;
  zip: Buffer;
}

/** Writes everybody into one file. For a large company this is done once, and later changes are sent with it. */
export async function writeDirectoryFile(company: Company): Promise<DirectoryFile> {
  const { revision } = company;
  const records = [...company.people.values()].map(contactRecord).map(inFile);
  return { revision, zip: await zipOf('contacts.json', Buffer.from(JSON.stringify(records))) };
}

/** The file has plain lists, one address as that address, and another name for the kind of presence. */
function inFile(record: any): object {
  const { phones, emails, presences } = record;
  const presence = presences.presence.map((each: object) => ({ ...each, presenceType: 'VORLUND_RAD' }));
  return { ...record, phones: phones.phone, emails: emails?.email[0], presences: { presence } };
}

/** The changes to send with the file: everybody who has changed or left after it was written. */
export function sinceFile(company: Company, file: DirectoryFile): object {
  return {
    modified: { contactId: changedSince(company, file.revision) },
    ...removals(company, 0),
    timestamp: stampOf(company),
  };
}

export function encryptFile(zip: Buffer): { key: string; bytes: Buffer } {
  const key = randomBytes(32);
  const cipher = createCipheriv('aes-256-cbc', key, iv);
  return { key: key.toString('base64'), bytes: Buffer.concat([cipher.update(zip), cipher.final()]) };
}

/** A zip archive with one compressed file: local header, data, directory of one entry, end. */
async function zipOf(name: string, content: Buffer): Promise<Buffer> {
  const data: Buffer = await deflate(content, { level: 1 });
  const common = Buffer.alloc(26);
  common.writeUInt16LE(20, 0); // needs version 2.0
  common.writeUInt16LE(8, 4); // deflated
  common.writeUInt16LE(0x21, 8); // the date 1 January 1980, the zero of the format
  common.writeUInt32LE(crc32(content), 10);
  common.writeUInt32LE(data.length, 14);
  common.writeUInt32LE(content.length, 18);
  common.writeUInt16LE(name.length, 22);
  const local = Buffer.concat([Buffer.from('PK\x03\x04'), common, Buffer.from(name), data]);
  const entry = Buffer.concat([Buffer.from('PK\x01\x02\x14\0'), common, Buffer.alloc(14), Buffer.from(name)]);
  const end = Buffer.alloc(18);
  end.writeUInt16LE(1, 4);
  end.writeUInt16LE(1, 6);
  end.writeUInt32LE(entry.length, 8);
  end.writeUInt32LE(local.length, 12);
  return Buffer.concat([local, entry, Buffer.from('PK\x05\x06'), end]);
}
