import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { Device } from '../../server/settings/device.fixture.ts';

// Loaded before the time of a test runs.
import './update.ts';

const address = 'https://uc.test/jxrapi/v1/getconfigforuser/c-1';
let app: Awaited<ReturnType<Device['start']>>;
let update: typeof import('./update.ts');
/** How often the configuration server was asked. */
let downloads: number;
let unlockedOn: string;

beforeEach(async () => {
  app = await new Device().start('android');
  update = await import('./update.ts');
  const { STORAGE } = await import('../../store/storage.ts');
  const { COMMS } = await import('../../server/http/index.ts');
  [downloads, unlockedOn] = [0, ''];
  Object.assign(STORAGE, { getAdminSettings: async () => unlockedOn });
  Object.assign(COMMS, {
    newRequest: () => ({ status: 0, setRequestHeader() {} }),
    async openXHR() {
      downloads++;
      throw new Error('no server');
    },
  });
  Object.assign(globalThis, { location: new URL('https://uc.test/') });
  Object.assign(app.settings, { configRequestUrl: address, configDownloadDate: 1 });
  app.SETTINGS.set('general.config_version', '7');
  vi.useFakeTimers();
});
afterEach(() => void vi.useRealTimers());

test.each([
  ['has expired', { configDownloadDate: 0 }, '', 1],
  ['is fresh', {}, '', 0],
  ['has settings that were unlocked today', { settingsUnlocked: true }, new Date().toDateString(), 0],
  ['has settings that were unlocked on another day', {}, 'Mon Jan 04 2027', 1],
  ['has settings that were unlocked on a day unknown', { settingsUnlocked: true }, '', 1],
])('a configuration that %s', async (_, settings, day, expected) => {
  Object.assign(app.settings, settings);
  unlockedOn = day;
  await update.checkUpdate();
  expect(downloads).toBe(expected);
});

test('a version is fetched once within two minutes, a newer one too, an older one never', async () => {
  for (const version of [7, 6, 8, 8, 9, 8]) update.handleNotification(version);
  await vi.advanceTimersByTimeAsync(120_000);
  expect(downloads).toBe(2);
  update.handleNotification(0);
  await vi.advanceTimersByTimeAsync(120_000);
  expect(downloads).toBe(3);
});
