import { afterEach, expect, test, vi } from 'vitest';
import { kivo } from './kivo.ts';
import { _onBack, format, installFormat, LogTimer, tryCall } from './namespace.ts';
import { platformWith } from './platform.fixture.ts';
import { slots } from './slots.ts';

// `slots` outlives a test, so a plugin left there would receive the log lines of the next one.
afterEach(() => {
  slots.PLATFORM_PLUGIN = null;
});

// An inserted value is not searched for placeholders again: '{1}' given for {0} stays as it is.
// Null is written out, while undefined leaves its placeholder.
test.each<[string, unknown[], string]>([
  ['Active call with {0}', ['Ann'], 'Active call with Ann'],
  ['Active call with {0}', [], 'Active call with {0}'],
  ['{1} of {0}, {1}', ['ten', 2], '2 of ten, 2'],
  ['{0} and {1} others', ['{1}', 3], '{1} and 3 others'],
  ['{0}{1}', [null, undefined], 'null{1}'],
  ['{10}{x}{}', ['a'], '{10}{x}{}'],
])('%s with %j', (text, values, expected) => {
  expect(format(text, ...values)).toBe(expected);
  installFormat();
  expect((text as unknown as { _qdFmt: (...values: unknown[]) => string })._qdFmt(...values)).toBe(expected);
});

test('a text that the language file lacks is empty, and stops nobody', () => {
  expect(format(undefined, 'Ann')).toBe('');
});

test('a failing callback leaves one line in the log, and its caller goes on', () => {
  const lines: string[] = [];
  slots.PLATFORM_PLUGIN = platformWith({
    log: (level, tag, text) => lines.push(`${level} ${tag}: ${text}`),
  });
  tryCall((name) => {
    throw Object.assign(new Error(`${name} fails`), { line: 7, stack: 'at work' });
  }, 'Ann');
  expect(lines).toEqual(['4 App: Ann fails Line: 7\nat work']);
});

test('even a log that fails stops nobody', () => {
  const fail = () => {
    throw new Error('No native part');
  };
  slots.PLATFORM_PLUGIN = platformWith({ log: fail });
  // Silences the console for the case that the error ends up there.
  const lastResort = vi.spyOn(console, 'error').mockReturnValue();
  expect(() => tryCall(fail)).not.toThrow();
  lastResort.mockRestore();
});

test('the back key works while the app takes input', () => {
  let backs = 0;
  const app = { userInputEnabled: false, onBack: () => backs++ };
  Object.assign(kivo, { app });
  _onBack();
  app.userInputEnabled = true;
  _onBack();
  expect(backs).toBe(1);
});

test('a stopwatch adds up what lies between its starts and stops', () => {
  vi.useFakeTimers();
  const counted: unknown[] = [];
  Object.assign(kivo, { logCounter: (...values: unknown[]) => counted.push(values) });
  const timer = new LogTimer();
  for (const ms of [40, 2]) {
    timer.start();
    vi.advanceTimersByTime(ms);
    timer.stop();
    vi.advanceTimersByTime(1000);
  }
  // This stop has no start before it and must add nothing: 40 + 2 gives 42, without the pauses of
  // 1000.
  timer.stop().log('Login', 'extra');
  expect(counted).toEqual([['Login', 42, 'extra']]);
  vi.useRealTimers();
});
