import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ERROR } from './failure.ts';
import { armImportTimeout, cancelImportTimeout, runAlone, Superseded } from './run.ts';

vi.mock('../view-state.ts', () => ({ askView() {} }));
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/** An import whose server never answers. */
function hangingImport() {
  let signal!: AbortSignal;
  const failure = runAlone({ login: 'ann' }, (run) => {
    signal = run.signal;
    return new Promise(() => {});
  }).catch((reason: unknown) => reason);
  return { signal, failure };
}

test('the timeout is paused while the user is asked, and starts over with the answer', async () => {
  const { signal, failure } = hangingImport();
  vi.advanceTimersByTime(59_000);
  cancelImportTimeout();
  vi.advanceTimersByTime(600_000);
  armImportTimeout();
  vi.advanceTimersByTime(59_000);
  expect(signal.aborted).toBe(false);
  vi.advanceTimersByTime(1000);
  expect(await failure).toMatchObject({ code: ERROR.PROG_ABORT, credentials: { login: 'ann' } });
});

test('a newer import ends the older one, and has a timeout of its own', async () => {
  const older = hangingImport();
  vi.advanceTimersByTime(30_000);
  const newer = hangingImport();
  expect(await older.failure).toBeInstanceOf(Superseded);
  vi.advanceTimersByTime(59_000);
  expect(newer.signal.aborted).toBe(false);
  vi.advanceTimersByTime(1000);
  expect(newer.signal.aborted).toBe(true);
});
