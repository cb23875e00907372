import { LOG } from './log.ts';

/** Keeps a text for the next run. Where the page's store has no room, the app goes on without it. */
export function keepLocally(name: string, text: string): void {
  try {
    localStorage.setItem(name, text);
  } catch (error) {
    LOG.w('Storage', `"${name}" was not kept: ${error}`);
  }
}
