import { zipSync } from 'fflate';
import { files } from './files.ts';
import { LogBuffer } from './log-buffer.ts';
import { leave, takeLeft } from './storage.ts';

const ARCHIVE = 'log.zip';
const LEFT_LOG = 'host.log';
/** Bytes; what a window may keep in all is about five times that. */
const LEFT_SIZE = 1024 * 1024;
const levels = 'DVIWE';

let buffer = new LogBuffer();

/**
 * A restart often is what the log will be asked about, so its end goes on in the next page. That costs one
 * write when the page ends and nothing before.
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
  /** Its answer names a file that the upload takes. */
  makeLogArchive(): string {
    const archive = zipSync({ 'dravix.log': buffer.bytes() });
    files.set(ARCHIVE, new Blob([archive], { type: 'application/zip' }));
    return JSON.stringify({ fileName: ARCHIVE });
  },
};
