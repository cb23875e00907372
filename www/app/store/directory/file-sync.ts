import { roof } from '../../core/roof.ts';
import { chunk } from 'es-toolkit';
import { build } from '../../core/build.ts';
import { Deferred } from '../../core/deferred.ts';
import { pause } from '../../core/utils/waiting.ts';
import { checkHasResult } from '../../server/errors.ts';
import { credentialFor } from '../../server/http/server.ts';
import { SERVICES } from '../../server/services/index.ts';
import { readContacts } from '../contacts/record.ts';
import type { ContactFull, ContactRow } from '../contacts/types.ts';
import { corporate, takeIn } from './directory.ts';
import { DirectoryDownloader, DirectoryFailure } from './file.ts';
import type { ChangeList } from './pull.ts';

/** The time stamp since which everybody counts as changed. */
const BEGINNING = '0001-01-01T00:00:00.000Z';

/** How long the server needs to have the file ready, in ms. */
const HEAD_START = { browser: 200, elsewhere: 8000 };

/** The number of contacts that are taken in at a time: the page stays free between two writes. */
const SLICE = 500;

interface FileOffer {
  fileUrl?: string;
  hasFileUrl?: boolean;
  /** The file's key in Base64; without one, the file isn't encrypted. */
  encryptionKey?: string;
  /** What has changed since the file was written. */
  contacts?: ChangeList;
}

/** A part of the file, as the softphone's stack hands it over, or the news that the download failed. */
interface DirectoryBatch {
  /** A `DirectoryResult`; without a code the batch is good. */
  code?: number;
  /** Set in the last batch. */
  finished?: boolean;
  /** Set when the stack waits for permission to go on. */
  paused?: boolean;
  contacts?: ContactRow[];
}

/** The download that the softphone's stack is working on. */
let download: { ids: Set<string>; end: Deferred } | undefined;

/** Takes in the directory's file. Gives whom it held, and what has changed since it was written. */
export async function takeDirectoryFile(
  since: string,
  signal: AbortSignal,
): Promise<{ ids: ReadonlySet<string>; changes: ChangeList }> {
  const answer = await SERVICES.getContactsFile(since || BEGINNING, true);
  const { fileUrl, hasFileUrl, encryptionKey, contacts } = checkHasResult<FileOffer>(answer);
  if (!fileUrl || !hasFileUrl) throw new Error('The server offers no directory file');
  await pause(build.browser ? HEAD_START.browser : HEAD_START.elsewhere, signal);

  const authorization = credentialFor(fileUrl);
  const ids = build.browser
    ? await take(await DirectoryDownloader.download(fileUrl, authorization, encryptionKey), signal)
    : await takeFromStack(fileUrl, authorization, encryptionKey, signal);
  corporate().postMsg({ type: 'list' });
  return { ids, changes: contacts ?? {} };
}

async function takeFromStack(
  fileUrl: string,
  authorization: string,
  key: string | undefined,
  signal: AbortSignal,
): Promise<ReadonlySet<string>> {
  const { ids, end } = (download = { ids: new Set(), end: new Deferred() });
  signal.addEventListener('abort', () => end.reject(signal.reason), { once: true });
  roof.PSP.downloadDirectoryZipFile(fileUrl, authorization, key);
  await end.promise;
  return ids;
}

/** Takes a batch from the stack, which hands over one after the other. */
export async function updateContactsFromZip(batch: DirectoryBatch): Promise<void> {
  if (!download) return;
  const { ids, end } = download;
  try {
    if (batch.code) throw new DirectoryFailure(batch.code, 'The stack could not fetch the directory');
    const contacts = readContacts(batch.contacts?.map(({ value }) => value));
    for (const id of await take(contacts)) ids.add(id);
    if (batch.finished) end.resolve();
  } catch (error) {
    end.reject(error);
  }
  if (batch.paused && !batch.finished) roof.PSP.continueParsingDirectory();
}

async function take(contacts: readonly ContactFull[], signal?: AbortSignal): Promise<ReadonlySet<string>> {
  for (const slice of chunk(contacts, SLICE)) {
    signal?.throwIfAborted();
    await takeIn(slice, true).stored;
  }
  return new Set(contacts.map(({ id }) => id));
}
