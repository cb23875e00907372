import { playModels } from './models.fixture.ts';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { Device } from '../server/settings/device.fixture.ts';

// Loaded before the time of a test runs.
import './offline-start.ts';

let app: Awaited<ReturnType<Device['start']>>;
let loginLight: (withoutInternet?: boolean) => Promise<boolean>;
let shown: boolean;
let account: { contactID?: string };

beforeEach(async () => {
  app = await new Device().start('android');
  ({ loginLight } = await import('./offline-start.ts'));
  const { useDatastore } = await import('../store/datastore.ts');
  const { CONTACTS } = await import('../store/contacts/index.ts');
  const { DEPLOYU } = await import('../deploy/deployu.ts');
  const { slots } = await import('../core/slots.ts');
  Object.assign(slots.PLATFORM_PLUGIN!, { onStart: async () => {} });
  useDatastore({ onStart: async () => {} } as never);
  [shown, account] = [false, { contactID: 'c100' }];
  Object.assign(DEPLOYU, { bypassLogin() {} });
  Object.assign(CONTACTS, { onStart: async () => {} });
  Object.assign(app.USER, { loadFromDatastore: async () => void (app.USER.account = account) });
  Object.assign(app.kivo.app, {
    networkState: 1,
    showMainView: () => (shown = true),
    sendBroadcastMessage() {},
  });
  vi.useFakeTimers();
});
afterEach(() => void vi.useRealTimers());

test('models that fail, and one that is not done yet, keep nobody from the main view', async () => {
  await playModels({
    DAVAVA: { onStart: async () => {} },
    MEET_MODEL: { onStart: () => Promise.reject(new Error('The service is off')) },
    STATUS: { onStart: () => JSON.parse('?') },
  });
  const { CALL_LOGS } = await import('../calls/history/index.ts');
  Object.assign(CALL_LOGS, { onStart: () => new Promise(() => {}) });
  const start = loginLight(true);
  await vi.advanceTimersByTimeAsync(500);
  expect(await start).toBe(true);
  expect(shown).toBe(true);
  expect(app.kivo.app).toMatchObject({ launchedWithoutServer: true, launchedWithoutInternet: true });
});

test('a network that came back just before the start is noticed', async () => {
  await playModels({});
  const reported: unknown[] = [];
  Object.assign(app.kivo.app, {
    networkState: 2,
    onNetworkStateChange: (state: unknown) => reported.push(state),
  });
  const start = loginLight(true);
  await vi.advanceTimersByTimeAsync(500);
  await start;
  expect(reported).toEqual([2]);
});

test('without anything to show, the login has its way to the server again', async () => {
  account = {};
  expect(await loginLight()).toBe(false);
  expect(shown).toBe(false);
  expect(app.kivo.app).toMatchObject({ launchedWithoutServer: false, networkState: 1 });
});
