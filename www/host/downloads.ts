import type { Quendar } from '../app/core/bridge/shell.ts';
import { saveAs } from './files.ts';
import { answer, page } from './page.ts';

const running = new Map<number, XMLHttpRequest>();

/**
 * Downloads a file into the user's downloads, whatever directory the app names. An empty address cancels the
 * download.
 */
export const download: Quendar['download'] = (id, url, _directory, name) => {
  if (!url) {
    running.get(id)?.abort();
    return;
  }
  const file =
    name ||
    url
      .replace(/[?#].*/, '')
      .split('/')
      .at(-1) ||
    'download';
  const tell = (...[saved, detail, received, total, inProgress]: Report) =>
    answer(() => page.kivo.fileDownloadCallback(id, saved, detail, received, total, inProgress));

  const request = new XMLHttpRequest();
  request.responseType = 'blob';
  request.onprogress = ({ loaded, total }) => tell(file, '', loaded, total, true);
  request.onloadend = ({ loaded, total }) => {
    running.delete(id);
    const isWhole = request.status >= 200 && request.status < 300;
    if (isWhole) saveAs(request.response as Blob, file);
    tell(isWhole ? file : '', String(request.status), loaded, total, false);
  };
  try {
    request.open('GET', url);
    running.set(id, request);
    request.send();
  } catch (error) {
    tell('', (error as Error).message, 0, 0, false);
  }
};

type Report = [file: string, detail: string, received: number, total: number, inProgress: boolean];
