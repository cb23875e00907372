/*
 * Ties an RxJS subscription to an abort signal, so that one abort ends the listening.
 */
import type { Observable } from 'rxjs';

/** Listens until the signal is aborted. */
export function follow<T>(stream: Observable<T>, signal: AbortSignal, handle: (value: T) => unknown): void {
  // A signal that is already aborted fires no further event, so a subscription made now would
  // never end.
  if (signal.aborted) return;
  const following = stream.subscribe(handle);
  signal.addEventListener('abort', () => following.unsubscribe());
}
