import type { Quendar } from '../app/core/bridge/shell.ts';
import { takeLink } from './link.ts';
import { answer, page } from './page.ts';
import { leave, takeLeft } from './storage.ts';
import { allWritten } from './text-files.ts';

const REASON = 'host.restart';

let openRequest = '';

/**
 * Takes the link out of the page's address, so that neither a reload nor the way back opens it again. This must
 * happen before the app adds entries to the history, as the first entry would otherwise keep the link.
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
  /**
   * The cloud's sign-in page replaces this one, and returns to its address with a code. The browser may ask the user
   * first: a file for a chat would be lost.
   */
  openRemote(id, url) {
    if (id === 'DRAVIXWZ' && /^https?:/i.test(url)) void allWritten().then(() => location.assign(url));
  },
};

export async function loadAgain(reason = ''): Promise<void> {
  leave(REASON, reason);
  await allWritten();
  // The question whether to leave is only for the user, not for a restart by the app.
  window.onbeforeunload = null;
  location.reload();
}
