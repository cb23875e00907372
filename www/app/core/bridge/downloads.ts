import { nextRequestId } from './request-ids.ts';
import { quendar } from './shell.ts';

/**
 * Called with the state of a download. Without a file it has failed. While a file is in progress, `received` of
 * `total` bytes have come. Otherwise it is done.
 */
type DownloadCallback = (
  id: number,
  file: string | null | undefined,
  detail: unknown,
  received: number,
  total: number,
  inProgress: boolean,
  hasFile: boolean,
) => void;

const requests = new Map<number, DownloadCallback>();

export const downloads = {
  /** The folders of the shell's public storage. */
  SystemDirectory: {
    Alarms: '_alarms_',
    Dcim: '_dcim_',
    Documents: '_documents_',
    Downloads: '_downloads_',
    Movies: '_movies_',
    Music: '_music_',
    Notifications: '_notifications_',
    Pictures: '_pictures_',
    Podcasts: '_podcasts_',
    Ringtones: '_ringtones_',
  },

  /**
   * Starts a download and gives the id by which it can be cancelled. The shell only knows the option
   * `usePublicStorage`.
   */
  downloadFile(
    callback: DownloadCallback,
    url: string,
    directory: string,
    name: string,
    a?: unknown,
    b?: unknown,
    c?: unknown,
    options: { usePublicStorage?: boolean; [name: string]: unknown } = {},
  ): number {
    const id = nextRequestId();
    requests.set(id, callback);
    quendar().download(id, url, directory, name, a, b, c, Boolean(options.usePublicStorage));
    return id;
  },
  cancelDownload(id: number): void {
    quendar().download(id, '', '', '', false, '', '');
  },

  fileDownloadCallback(
    id: number,
    file: string | null | undefined,
    detail: unknown,
    received: number,
    total: number,
    inProgress: boolean,
  ): void {
    const callback = requests.get(id);
    if (!file || !inProgress) requests.delete(id);
    callback?.(id, file, detail, received, total, inProgress, Boolean(file));
  },
};
