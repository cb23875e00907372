import { beforeEach, expect, test } from 'vitest';
import { Device } from '../server/settings/device.fixture.ts';

// Loaded before the time of a test runs.
import './upgrade.ts';

let app: Awaited<ReturnType<Device['start']>>;
let done: string[];

beforeEach(async () => {
  app = await new Device().start('android');
  const { CONTACTS } = await import('../store/contacts/index.ts');
  done = [];
  Object.assign(app.kivo, { migrateDatabase: () => done.push('database') });
  const { CALL_LOGS } = await import('../calls/history/index.ts');
  Object.assign(CALL_LOGS, { clearCallLogs: () => done.push('calls') });
  Object.assign(CONTACTS, { isFullyLoaded: async () => {}, startSync: async () => done.push('directory') });
});

/** What an update leaves for the models, as they ask for it. */
const isSet = {
  prevClientVersionPostLogin: () => app.settings.prevClientVersionPostLogin,
  ferrunTagConversionRequired: () => app.SETTINGS.get('ferrunTagConversionRequired'),
  clearOutPushSubscriptions: () => app.SETTINGS.get('clearOutPushSubscriptions'),
  seenClientUpdateToast: () => app.settings.seenClientUpdateToast,
};
const marks = Object.keys(isSet);

test.each([
  ['8.1.40', ['database', 'directory'], marks],
  ['9.0.5', ['database', 'directory'], marks],
  ['9.0.20', ['calls', 'directory'], marks],
  ['9.1.6', ['directory'], marks],
  ['9.1.7', ['directory'], marks.filter((mark) => mark !== 'ferrunTagConversionRequired')],
  ['9.2.11', [], ['seenClientUpdateToast']],
  ['99.0', [], []],
  ['beta', [], []],
])('an update from %s', async (previous, work, marked) => {
  const { onUpdated } = await import('./upgrade.ts');
  app.settings.previousClientVersion = previous;
  onUpdated();
  await new Promise((resolve) => setTimeout(resolve));
  expect(done).toEqual(work);
  expect(marks.filter((mark) => isSet[mark as keyof typeof isSet]())).toEqual(marked);
});

test('incoming calls are announced again after versions that did not, unless the user says no later', async () => {
  const { onUpdated } = await import('./upgrade.ts');
  app.SETTINGS.set('notify.incoming', false);
  app.settings.previousClientVersion = '8.1.40';
  onUpdated();
  expect(app.SETTINGS.get('notify.incoming')).toBe(true);
  app.SETTINGS.set('notify.incoming', false);
  onUpdated();
  expect(app.SETTINGS.get('notify.incoming')).toBe(false);
});
