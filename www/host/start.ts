import type { Quendar } from '../app/core/bridge/shell.ts';
import { takeLink } from './link.ts';
import { answer, page } from './page.ts';
import { leave, takeLeft } from './storage.ts';
import { allWritten } from './text-files.ts';

const REASON = 'host.restart';

let openRequest = '';

/**
 * Takes what the page address brings out of it, so that neither a reload nor the way back opens it again. It
 * must happen before the app adds entries of its own to the history: they would leave the first one as it is.
 */
export function readAddress(): void {
  const { link, rest } = takeLink(location.search);
  openRequest = link;
  if (link) history.replaceState(history.state, '', location.pathname + rest + location.hash);
}

export const start: Pick<Quendar, 'onModelLoaded' | 'nativeFunc' | 'openRemote'> = {
  onModelLoaded: () => answer(() => page.onStdLoad(takeLeft(REASON), ['en'], '', '', openRequest)),
  nativeFunc(command) {
    const restart = /^loadapp(?::(.*))?$/.exec(command);
    if (restart) void loadAgain(restart[1]);
  },
  /** The cloud sign-in takes the page's place, and comes back to its address with a code. */
  openRemote(id, url) {
    if (id === 'DRAVIXWZ' && /^https?:/i.test(url)) void allWritten().then(() => location.assign(url));
  },
};

export async function loadAgain(reason = ''): Promise<void> {
  leave(REASON, reason);
  await allWritten();
  // Only the user is asked whether the page may go.
  window.onbeforeunload = null;
  location.reload();
}
