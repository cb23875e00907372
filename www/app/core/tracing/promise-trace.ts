import { build } from '../build.ts';
import { kivo } from '../kivo.ts';
import { LOG } from '../log.ts';

type Outcome = 'resolved' | 'rejected';
type Executor = ConstructorParameters<typeof Promise<unknown>>[0];

interface OpenPromise {
  id: number;
  created: number;
  /** The calls that led to the promise's creation. */
  place: string;
}

/**
 * Logs how long promises take and which ones never settle, depending on the build's `promiseLog…` members;
 * without them, does nothing. Only promises made with `new Promise` after this call are traced, not those of
 * async functions.
 */
export function installPromiseTracing(): void {
  const { promiseLogResolve, promiseLogReject, promiseLogUnhandledRejection, promiseLogLate } = build;
  if (!(promiseLogResolve || promiseLogReject || promiseLogUnhandledRejection || promiseLogLate)) return;

  const open = new Set<OpenPromise>();
  const places = new WeakMap<object, string>();
  let lastId = 0;

  const onEnd = (promise: OpenPromise, outcome: Outcome, value: unknown) => {
    open.delete(promise);
    if (!(outcome === 'resolved' ? promiseLogResolve : promiseLogReject)) return;
    const elapsed = Date.now() - promise.created;
    kivo.log(`promise ${promise.id} ${outcome} after ${elapsed}ms with ${textOf(value)}`);
    if (outcome === 'resolved') return;
    const { stack } = Object(value) as { stack?: unknown };
    if (typeof stack === 'string') kivo.log(`Error stacktrace ${stack}`);
    kivo.log(`Promise created at ${promise.place}`);
  };

  // Only the constructor is replaced. The promises that it makes are native, so `await` and `instanceof` work as
  // ever.
  globalThis.Promise = new Proxy(Promise, {
    construct(native, [executor]: [Executor], newTarget) {
      const entry = { id: ++lastId, created: Date.now(), place: callers() };
      open.add(entry);
      const followed = follow(executor, (outcome, value) => onEnd(entry, outcome, value));
      const promise = Reflect.construct(native, [followed], newTarget) as object;
      places.set(promise, entry.place);
      return promise;
    },
    // `Promise.resolve(promise)` returns the same promise only if it is called on the native constructor.
    get: (native, name) => (name === 'resolve' ? native.resolve.bind(native) : Reflect.get(native, name)),
  });

  if (promiseLogUnhandledRejection) {
    window.addEventListener('unhandledrejection', ({ promise }) => {
      const place = places.get(promise);
      if (place) kivo.log(`[PROMISE] No handler for rejected promise at ${place}`);
    });
  }

  if (promiseLogLate) {
    setInterval(() => {
      const late = [...open].filter(({ created }) => Date.now() - created > promiseLogLate);
      if (late.length) kivo.log(`Promises > ${promiseLogLate}ms old:`);
      for (const { id, place } of late) kivo.log(`promise ${id} from ${place}`);
    }, promiseLogLate / 2);
  }
}

/**
 * Calls `onEnd` when the executor settles the promise. A handler on the promise itself would count as handling a
 * rejection, and the page would no longer report those that nobody handles.
 */
function follow(executor: Executor, onEnd: (outcome: Outcome, value: unknown) => void): Executor {
  return (resolve, reject) => {
    let decided = false;
    const fail = (reason: unknown) => {
      if (decided) return;
      decided = true;
      reject(reason);
      onEnd('rejected', reason);
    };
    const succeed = (value: unknown) => {
      if (decided) return;
      decided = true;
      resolve(value);
      if (value instanceof Promise) {
        value.then(
          (result) => onEnd('resolved', result),
          (reason) => onEnd('rejected', reason),
        );
      } else {
        onEnd('resolved', value);
      }
    };
    try {
      executor(succeed, fail);
    } catch (error) {
      fail(error);
    }
  };
}

/** The first frames are this module's own. */
function callers(): string {
  const frames = new Error().stack?.split('\n').filter((line) => line && line !== 'Error') ?? [];
  return frames
    .slice(2, 5)
    .map((line) => line.trim().replace(/^at /, ''))
    .join(' < ');
}

function textOf(value: unknown): string {
  try {
    return LOG.hideSecrets(String(value)).slice(0, 100);
  } catch {
    // Some records have no text form, such as those without a prototype.
    return typeof value;
  }
}
