import { LOG } from '../log.ts';
import { quendar } from './shell.ts';
import { fromJson } from '../utils/records.ts';

const urlHandlers = new Map<string, (url: string) => void>();
const messageHandlers = new Map<string, (message: unknown) => void>();

/** Opens and closes web views of the shell that lie over the page. The caller gives each a name. */
export const remoteViews = {
  openRemote(
    id: string,
    url: string,
    onEnd?: () => void,
    onCallbackUrl?: (url: string) => void,
    kind = 0,
    x?: number,
    y?: number,
    width?: number,
    height?: number,
    onMessage?: (message: unknown) => void,
  ): void {
    remember(urlHandlers, id, onCallbackUrl);
    remember(messageHandlers, id, onMessage);
    quendar().openRemote(id, url, onEnd, kind, x || -1, y || -1, width || -1, height || -1);
  },
  closeRemote(id: string): void {
    urlHandlers.delete(id);
    quendar().closeRemote(id);
  },
  /** Not used by the app: for pages that hosts bring. */
  sendRemote(id: string, message: unknown): void {
    quendar().sendRemote(id, JSON.stringify(message));
  },

  onRemoteMsg(id: string, text: string): void {
    const handler = messageHandlers.get(id);
    if (!handler) return;
    const message = fromJson(text);
    if (message === undefined) LOG.w('Plugin', `onRemoteMsg: what ${id} sent is no JSON`);
    else handler(message);
  },
  onCallbackUrl(id: string, url: string): void {
    urlHandlers.get(id)?.(url);
  },
};

function remember<Handler>(handlers: Map<string, Handler>, id: string, handler?: Handler): void {
  if (handler) handlers.set(id, handler);
  else handlers.delete(id);
}
