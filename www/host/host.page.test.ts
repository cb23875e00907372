import { afterEach, beforeAll, expect, test, vi } from 'vitest';
import { ask, heard, installListener } from './app.fixture.ts';
import { installBrowserHost } from './index.ts';
import { quendar } from './quendar.ts';

beforeAll(() => {
  vi.useFakeTimers({ toFake: ['Date', 'setInterval'] });
  installBrowserHost();
  installListener();
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

function show(shown: boolean): void {
  vi.spyOn(document, 'hidden', 'get').mockReturnValue(!shown);
  document.dispatchEvent(new Event('visibilitychange'));
}

const AREA = '_internal';
const load = (name: string, area = AREA) => ask('getTextCallback', () => quendar.getText(name, area));
const save = (name: string, text: string, area = AREA) =>
  ask('setTextCallback', () => quendar.setText(name, text, area));

test('a short look at another tab is no absence; five minutes are one, and so is a computer’s sleep', () => {
  vi.advanceTimersByTime(600_000);
  show(false);
  vi.advanceTimersByTime(299_999);
  show(true);
  show(false);
  vi.advanceTimersByTime(300_000);
  show(true);
  const away = [['_onKivoEnterBackground'], ['_onKivoEnterForeground']];
  expect(heard).toEqual([...away, ...away, ['_onKivoResume']]);

  vi.setSystemTime(Date.now() + 8 * 3_600_000);
  vi.advanceTimersByTime(120_000);
  expect(heard.slice(5)).toEqual([['_onKivoResume']]);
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
  quendar.disableSleep(1);
  quendar.disableSleep(1);
  await expect.poll(released).toEqual([false]);
  await locks[0]!.release();
  show(true);
  await expect.poll(released).toEqual([true, false]);
  quendar.disableSleep(0);
  await expect.poll(released).toEqual([true, true]);
});

test('files are kept by name and area', async () => {
  expect(await load('a.txt')).toEqual(['']);
  expect(await save('a.txt', 'private')).toEqual([true]);
  expect(await save('a.txt', 'passing', 'temp')).toEqual([true]);
  expect(await load('a.txt')).toEqual(['private']);
  expect(await ask('onFilesDeleted', () => quendar.deleteFile('a.txt', AREA))).toEqual([true]);
  expect(await load('a.txt')).toEqual(['']);
  expect(await load('a.txt', 'temp')).toEqual(['passing']);
});

test('a refused store answers false, and what it could not read is not written over', async () => {
  await save('settings.txt', 'precious');
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const refusal = vi.spyOn(IDBFactory.prototype, 'open').mockImplementation(() => {
    throw new DOMException('', 'SecurityError');
  });
  expect(await load('settings.txt')).toEqual(['']);
  expect(await save('b.txt', '')).toEqual([false]);
  refusal.mockRestore();
  expect(await save('settings.txt', 'defaults')).toEqual([false]);
  expect(await load('settings.txt')).toEqual(['precious']);
  expect(await save('settings.txt', 'newer')).toEqual([true]);
});
