import { zipSync } from 'fflate';
import { files } from './files.ts';
import { LogBuffer } from './log-buffer.ts';
import { leave, takeLeft } from './storage.ts';

const ARCHIVE = 'log.zip';
const LEFT_LOG = 'host.log';
/** How much of the log the next page gets, in bytes. The window's storage has room for about five times that. */
const LEFT_SIZE = 1024 * 1024;
const levels = 'DVIWE';

let buffer = new LogBuffer();

/**
 * Passes the end of the log on to the next page, as many questions about a log concern a restart. It is written
 * only when the page ends.
 */
export function keepLogOverReload(): void {
  buffer = new LogBuffer(undefined, takeLeft(LEFT_LOG));
  window.addEventListener('pagehide', () =>
    leave(LEFT_LOG, new TextDecoder().decode(buffer.bytes(LEFT_SIZE))),
  );
}

export const log = {
  log(level: number, tag: string, text: string): void {
    buffer.add(`${new Date().toISOString()} ${levels[level]}/${tag}: ${text}`);
  },
  clearLogFiles(): void {
    buffer.clear();
  },
  /** Makes the archive and gives its name, under which an upload finds it. */
  makeLogArchive(): string {
    const archive = zipSync({ 'dravix.log': buffer.bytes() });
    files.set(ARCHIVE, new Blob([archive], { type: 'application/zip' }));
    return JSON.stringify({ fileName: ARCHIVE });
  },
};
