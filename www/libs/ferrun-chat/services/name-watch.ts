import { services } from './index.ts';

/**
 * The functions to call for each user. One subscription to the directory serves every item and chip, and a change wakes
 * only those that show the person.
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
  // All who appear in one drawing are asked for in one request.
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
