import { randomUUID } from 'node:crypto';
import type { Company } from '../company/company.ts';
import { encryptFile, sinceFile, writeDirectoryFile } from '../company/directory-file.ts';
import { portrait } from '../company/portrait.ts';
import { Refusal, type Answer, type Incoming } from '../front/messages.ts';

/** Offers the directory's file for one download, and gives its address and key. */
export async function offerDirectoryFile(company: Company, origin: string): Promise<object> {
  company.directoryFile ??= await writeDirectoryFile(company);
  const { key, bytes } = encryptFile(company.directoryFile.zip);
  const name = randomUUID();
  company.downloads.set(name, bytes);
  return {
    hasFileUrl: true,
    fileUrl: `${origin}/kvt/fs/dir/${name}`,
    encryptionKey: key,
    contacts: sinceFile(company, company.directoryFile),
  };
}

export function takeDownload(company: Company, name: string): Answer {
  const body = company.downloads.get(name);
  if (!body) throw new Refusal(404, 'There is no such file');
  company.downloads.delete(name);
  return { headers: { 'Content-Type': 'application/octet-stream' }, body };
}

export function contactPicture(company: Company, id: string, { headers }: Incoming): Answer {
  const person = company.people.get(id);
  if (person?.picture === undefined) throw new Refusal(404, 'There is no picture');
  const changed = person.pictureChanged.toUTCString();
  const known = Date.parse(headers['if-modified-since'] ?? '');
  if (known >= Date.parse(changed)) return { status: 304 };
  const body = typeof person.picture === 'number' ? portrait(person.picture) : person.picture;
  return { headers: { 'Content-Type': 'image/jpeg', 'Last-Modified': changed }, body };
}
