import { post } from '../../../core/bus.ts';
import { keepLocally } from '../../../core/local-store.ts';
import type { MainPage } from './pages.ts';

/** The way from one settings or group page to the next; their headers lead back along it. */
export const screenStack: string[] = [];

const kept = ['ringgroup', 'settings'];

/** Notes which page shows now. Any page off the way begins a new one. */
export function rememberPage(name: string, before = ''): void {
  if (!kept.includes(name)) screenStack.length = 0;
  if (screenStack.at(-1) !== name) screenStack.push(name);
  keepLocally('currentPage', name);
  keepLocally('previousPage', before);
}

export function goToPreviousPage(): void {
  screenStack.pop();
  // No step of the way needs a record.
  const page = { pageName: screenStack.at(-1) ?? 'notifications' } as MainPage;
  post('showPage', page);
}
