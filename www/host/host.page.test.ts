import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { bridge } from '../app/core/bridge/index.ts';
import { kivo } from '../app/core/kivo.ts';
import { namespace } from '../app/core/namespace.ts';
import { installBrowserHost } from './index.ts';

let heard: string[] = [];

beforeAll(() => {
  vi.useFakeTimers({ toFake: ['Date', 'setInterval'] });
  installBrowserHost();
  const entries = ['_onSize', '_onKivoResume', '_onKivoEnterBackground', '_onKivoEnterForeground'];
  Object.assign(window, Object.fromEntries(entries.map((name) => [name, () => heard.push(name)])));
  Object.assign(window, { kivo: Object.assign(kivo, namespace, bridge) });
});
beforeEach(() => {
  heard = [];
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

function show(shown: boolean): void {
  vi.spyOn(document, 'hidden', 'get').mockReturnValue(!shown);
  document.dispatchEvent(new Event('visibilitychange'));
}

const load = (name: string) => new Promise<unknown>((resolve) => kivo.loadTextFile(name, resolve));
const save = (name: string, text: string) =>
  new Promise<boolean>((resolve) => kivo.saveTextFile(name, text, resolve));

test('a look at another tab is no absence; five minutes are one, and so is a night asleep', () => {
  vi.advanceTimersByTime(600_000);
  show(false);
  vi.advanceTimersByTime(299_999);
  show(true);
  show(false);
  vi.advanceTimersByTime(300_000);
  show(true);
  const away = ['_onKivoEnterBackground', '_onKivoEnterForeground'];
  expect(heard).toEqual([...away, ...away, '_onKivoResume']);

  vi.setSystemTime(Date.now() + 8 * 3_600_000);
  vi.advanceTimersByTime(120_000);
  expect(heard.slice(5)).toEqual(['_onKivoResume']);
});

test('the screen stays on while it is asked to, also after the page was hidden', async () => {
  const locks: WakeLockSentinel[] = [];
  const request = navigator.wakeLock.request.bind(navigator.wakeLock);
  vi.spyOn(navigator.wakeLock, 'request').mockImplementation(async (type) => {
    const lock = await request(type);
    locks.push(lock);
    return lock;
  });
  const released = () => locks.map((lock) => lock.released);
  kivo.disableSleep(1);
  kivo.disableSleep(1);
  await expect.poll(released).toEqual([false]);
  await locks[0]!.release();
  show(true);
  await expect.poll(released).toEqual([true, false]);
  kivo.disableSleep(0);
  await expect.poll(released).toEqual([true, true]);
});

test('files are kept by name and area', async () => {
  expect(await load('a.txt')).toBe('');
  expect(await save('a.txt', 'private')).toBe(true);
  expect(await new Promise((resolve) => kivo.saveTextFile('a.txt', 'passing', resolve, 'tmp'))).toBe(true);
  expect(await load('a.txt')).toBe('private');
  expect(await new Promise((resolve) => kivo.deleteFile('a.txt', resolve))).toBe(true);
  expect(await load('a.txt')).toBe('');
});

test('a refused store answers false, and what it could not read is not written over', async () => {
  await save('settings.txt', 'precious');
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const refusal = vi.spyOn(IDBFactory.prototype, 'open').mockImplementation(() => {
    throw new DOMException('', 'SecurityError');
  });
  expect(await load('settings.txt')).toBe('');
  expect(await save('b.txt', '')).toBe(false);
  refusal.mockRestore();
  expect(await save('settings.txt', 'defaults')).toBe(false);
  expect(await load('settings.txt')).toBe('precious');
  expect(await save('settings.txt', 'newer')).toBe(true);
});
