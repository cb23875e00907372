import { LOG } from './log.ts';
import { scriptAddress } from './utils/scripts.ts';

// A hidden page's timers may run only once a minute. A worker's keep their time, and its messages arrive at once.

/** What the page asks of the worker. Without a time it calls the timer off. */
export interface ClockOrder {
  id: number;
  ms?: number;
}

/** The id of a timer that is due, or that the machine has slept. */
export type ClockNews = number | 'woke';

const due = new Map<number, () => void>();
const wakeUps = new EventTarget();
let lastId = 0;
/** Null where the host gives none. */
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

/** Runs once, also in a hidden page. The page's own timer runs beside it, and the first counts. The result cancels. */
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

/** The machine has slept, or its network is back: connections that look open may be dead. */
export function onReturn(listener: () => void, signal?: AbortSignal): void {
  clock();
  const life = signal ? { signal } : {};
  wakeUps.addEventListener('woke', listener, life);
  globalThis.addEventListener?.('online', listener, life);
}
