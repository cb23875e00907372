import { afterEach, expect, test, vi } from 'vitest';
import { Device } from '../../server/settings/device.fixture.ts';
import type { DataStore } from '../../store/datastore.ts';

// Loaded before the time of a test runs.
import './index.ts';

afterEach(() => void vi.useRealTimers());

test('after a change the list is asked for anew, also while an older one is under way', async () => {
  const { kivo } = await new Device().start('android');
  const { DAVAVA } = await import('./index.ts');
  const { model } = await import('./state.ts');
  const { DAVAVASERVICE } = await import('../service/index.ts');
  const { useDatastore } = await import('../../store/datastore.ts');
  Object.assign(kivo.app, { launchedWithoutServer: false });
  useDatastore({ populateChannels: async () => {} } as unknown as DataStore);
  let name = 'Sales';
  Object.assign(DAVAVASERVICE, {
    getMe: async () => ({ id: '1' }),
    renameChannel: async (_id: string, wanted: string) => void (name = wanted),
    async getChannelList() {
      const binder = { id: 'a', name };
      await new Promise((resolve) => setTimeout(resolve, 3000));
      return [{ binder }];
    },
  });
  vi.useFakeTimers();
  model.sync = 'succeeded';

  const poll = DAVAVA.getChannelList(true);
  await DAVAVA.renameChannel({ binder: { id: 'a' } }, 'Customers');
  await vi.advanceTimersByTimeAsync(7000);
  expect((await poll)[0]!.binder.name).toBe('Sales');
  expect(DAVAVA.getChannelForID('a')!.binder.name).toBe('Customers');
});
