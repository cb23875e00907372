import { expect, test } from 'vitest';
import type { DataStore } from '../../../store/datastore.ts';
import { Device } from '../device.fixture.ts';

test.each([
  ['a clean start asks the server', true, '9.2', '9.7'],
  ['another start takes what is stored', false, '9.2', '9.2'],
  ['with nothing stored it asks, too', false, '', '9.7'],
])('%s for its version', async (_, clean, stored, expected) => {
  const { SETTINGS, USER } = await new Device().start();
  const { useDatastore } = await import('../../../store/datastore.ts');
  useDatastore({ getInitPromise: async () => {}, getValue: async () => stored } as unknown as DataStore);
  Object.assign(USER, { getServerVersion: async () => '9.7' });
  expect(SETTINGS.getServerVersion()).toBe('0.0');
  await SETTINGS.onStart(clean);
  expect(SETTINGS.getServerVersion()).toBe(expected);
  await SETTINGS.startSync();
  expect(SETTINGS.getServerVersion()).toBe('9.7');
});
