import { services } from './index.ts';

/**
 * The listeners of each user. One subscription to the directory serves all items and chips, and a change only calls
 * those that show the person.
 */
let watchers: Map<string, Set<() => void>> | undefined;
let wanted: string[] = [];

/** Looks a person up, and tells whenever their name or picture arrives or changes, until the signal is aborted. */
export function watchName(userId: string, changed: () => void, signal: AbortSignal): void {
  if (signal.aborted) return;
  const all = (watchers ??= subscribe());
  const listeners = all.get(userId) ?? new Set();
  if (listeners.has(changed)) return;
  all.set(userId, listeners.add(changed));
  signal.addEventListener('abort', () => {
    listeners.delete(changed);
    if (!listeners.size) all.delete(userId);
  });
  // One request for all who appear in the same render.
  if (wanted.push(userId) === 1) setTimeout(lookUp);
}

function subscribe(): Map<string, Set<() => void>> {
  services.directory.userChanged$.subscribe((id) => watchers?.get(id)?.forEach((changed) => changed()));
  return new Map();
}

function lookUp(): void {
  void services.directory.getPrincipals(wanted);
  wanted = [];
}
