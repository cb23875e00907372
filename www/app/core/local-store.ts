import { LOG } from './log.ts';

/** Stores a text for the next run. If the browser has no room for it, the app goes on without. */
export function keepLocally(name: string, text: string): void {
  try {
    localStorage.setItem(name, text);
  } catch (error) {
    LOG.w('Storage', `"${name}" was not kept: ${error}`);
  }
}
