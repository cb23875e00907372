import { LOG } from './log.ts';
import { scriptAddress } from './own-files.ts';

// Timers that keep their time in a hidden page, where ordinary ones may run only once a minute. They run in a
// worker, whose messages arrive at once.

/** A request to the worker to start a timer or, without a time, to cancel it. */
export interface ClockOrder {
  id: number;
  ms?: number;
}

/** A message of the worker: the id of a timer that is due, or that the machine has slept. */
export type ClockNews = number | 'woke';

const due = new Map<number, () => void>();
const wakeUps = new EventTarget();
let lastId = 0;
/** Null if the host allows no worker. */
let worker: Worker | null | undefined;

function clock(): Worker | null {
  if (worker !== undefined) return worker;
  try {
    worker = new Worker(scriptAddress('clock.js'));
  } catch {
    return (worker = null);
  }
  worker.onerror = () => LOG.w('Clock', 'The worker has failed: the page keeps the time');
  worker.onmessage = ({ data }: MessageEvent<ClockNews>) => {
    if (data === 'woke') wakeUps.dispatchEvent(new Event('woke'));
    else due.get(data)?.();
  };
  return worker;
}

/**
 * Calls `run` once, in time also in a hidden page. Returns a function that cancels it. An ordinary timer runs
 * beside the worker's, and the first one counts.
 */
export function steadyTimeout(run: () => void, ms: number): () => void {
  const id = ++lastId;
  const cancel = () => {
    clearTimeout(timer);
    if (due.delete(id)) clock()?.postMessage({ id } satisfies ClockOrder);
  };
  const fire = () => {
    cancel();
    run();
  };
  const timer = setTimeout(fire, ms);
  due.set(id, fire);
  clock()?.postMessage({ id, ms } satisfies ClockOrder);
  return cancel;
}

export function steadyInterval(run: () => void, ms: number): () => void {
  const again = () => {
    cancel = steadyTimeout(again, ms);
    run();
  };
  let cancel = steadyTimeout(again, ms);
  return () => cancel();
}

/**
 * Calls the listener when the machine has slept, the network is back or another connection was found dead: connections
 * that look open may be dead, too.
 */
export function onReturn(listener: () => void, signal?: AbortSignal): void {
  clock();
  const life = signal ? { signal } : {};
  wakeUps.addEventListener('woke', listener, life);
  globalThis.addEventListener?.('online', listener, life);
}

/** Call this when a connection that looks open doesn't respond. */
export function doubtConnections(): void {
  wakeUps.dispatchEvent(new Event('woke'));
}
