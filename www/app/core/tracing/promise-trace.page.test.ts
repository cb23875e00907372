/*
 * Replaces the page's `Promise` with the traced one, once for all tests, then checks that promises
 * still behave normally and that the expected lines are logged. The lines go to one array, which
 * is emptied before each test. Waiting is done with the native constructor where traced promises
 * would disturb the result. That constructor is put back at the end.
 */
import { afterAll, beforeEach, expect, test, vi } from 'vitest';
import { build } from '../build.ts';
import { kivo } from '../kivo.ts';
import { installPromiseTracing } from './promise-trace.ts';

const native = Promise;
const lines: string[] = [];
kivo.log = (text) => void lines.push(text);

// These members must be set before the installation, which reads them once. With a limit of 40 ms,
// the open promises are looked through every 20 ms.
Object.assign(build, { promiseLogResolve: true, promiseLogReject: true });
Object.assign(build, { promiseLogUnhandledRejection: true, promiseLogLate: 40 });
installPromiseTracing();

beforeEach(() => void (lines.length = 0));
afterAll(() => {
  globalThis.Promise = native;
});

test('promises behave as ever', async () => {
  const made = new Promise<number>((resolve) => resolve(1));
  const asynchronous = (async () => 2)();
  expect([made, asynchronous, fetch(location.href)].every((promise) => promise instanceof Promise)).toBe(
    true,
  );
  // Holds because `resolve` stays bound to the native constructor, which `made` also names as its
  // own. Called on the proxy, it would wrap `made` in a new promise.
  expect(Promise.resolve(made)).toBe(made);
  expect(await Promise.all([made, asynchronous, 3])).toEqual([1, 2, 3]);
  class Task extends Promise<string> {
    name = 'task';
  }
  const task = new Task((resolve) => resolve('done'));
  expect([task.name, await task]).toEqual(['task', 'done']);
  const thrown = new Promise(() => {
    throw new Error('inside');
  });
  await expect(thrown).rejects.toThrow('inside');
});

test('outcomes are logged, those of an inner promise too', async () => {
  // The outer promise settles only with the inner one, so both end with the same text, cut from
  // 200 characters to 100.
  await new Promise((resolve) => resolve(new Promise((inner) => setTimeout(inner, 5, 'x'.repeat(200)))));
  const ends = lines.filter((line) => /^promise \d+ resolved after \d+ms with x{100}$/.test(line));
  expect(ends).toHaveLength(2);
  lines.length = 0;
  await new Promise((_, reject) => reject(new Error('lost'))).catch(() => {});
  expect(lines[0]).toMatch(/^promise \d+ rejected after \d+ms with Error: lost$/);
  expect(lines[1]).toMatch(/^Error stacktrace Error: lost\n/);
  expect(lines[2]).toMatch(/^Promise created at .*promise-trace\.page\.test\.ts/);
});

test('a rejection that nobody handles is still reported, and only such a one', async () => {
  vi.spyOn(console, 'error').mockReturnValue();
  const reported = new native((resolve) =>
    window.addEventListener('unhandledrejection', ({ reason }) => resolve(reason), { once: true }),
  );
  // The handler is attached in the same turn, so the browser raises no event for this rejection.
  new Promise((_, reject) => reject(new Error('handled'))).catch(() => {});
  void new Promise((_, reject) => reject(new Error('forgotten')));
  expect(await reported).toEqual(new Error('forgotten'));
  expect(
    lines.filter((line) => line.startsWith('[PROMISE] No handler for rejected promise at')),
  ).toHaveLength(1);
});

test('a promise is listed as late until it settles', async () => {
  const late = () =>
    lines.flatMap((line) => /^promise (\d+) from .*promise-trace\.page\.test/.exec(line)?.[1] ?? []);
  /** Waits with promises that are not traced themselves. */
  const untilLate = async () => {
    while (late().length === 0) await new native((resolve) => setTimeout(resolve, 10));
  };
  let settle = () => {};
  const slow = new Promise<void>((resolve) => (settle = resolve));
  await untilLate();
  expect(lines).toContain('Promises > 40ms old:');
  const [id] = late();
  settle();
  await slow;
  lines.length = 0;
  // Without a second promise that stays open there would be no further report, and `untilLate`
  // would wait for ever. When this one is late, the first would be listed too if it still counted
  // as open.
  void new Promise(() => {});
  await untilLate();
  expect(late()).not.toContain(id);
});
