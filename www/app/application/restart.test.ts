import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { Device } from '../server/settings/device.fixture.ts';

// Loaded before the time of a test runs.
import './restart.ts';

/** Closes the text that is on the screen. */
let pressOk: (() => void) | undefined;
vi.mock('../widgets/dialogs/ok-dialogs.ts', async (original) => ({
  ...(await original<object>()),
  showToast: (_text: string, _title: string, { onClose }: { onClose(): void }) => void (pressOk = onClose),
}));

let device: Device;
let restarts: typeof import('./restart.ts');
let Ferrun: typeof import('../cloud/index.ts').Ferrun;
let done: string[];
let PSP: typeof import('../softphone/index.ts').PSP;
let isCalling: boolean;

beforeEach(async () => {
  device = new Device();
  const { kivo, SETTINGS } = await device.start('android');
  ({ Ferrun } = await import('../cloud/index.ts'));
  restarts = await import('./restart.ts');
  done = [];
  isCalling = false;
  pressOk = undefined;
  Object.assign(kivo, { nativeFunc: (command: string) => done.push(command) });
  const { slots } = await import('../core/slots.ts');
  Object.assign(slots, { ANDROID_PLUGIN: { cleanSockets() {} } });
  Object.assign(slots.PLATFORM_PLUGIN!, { davavaUnlinkAccount() {} });
  ({ PSP } = await import('../softphone/index.ts'));
  Object.assign(PSP, {
    supported: () => true,
    isActiveCall: () => isCalling,
    shutdown: async () => void done.push('softphone off'),
  });
  // The network is gone: it never gets an answer.
  Object.assign(Ferrun, { getIsEnabled: () => true, shutDown: () => new Promise(() => {}) });
  SETTINGS.set('upn', 'late change');
  vi.useFakeTimers();
});
afterEach(() => void vi.useRealTimers());

test('a restart waits for the end of the last call, but not for a dead network', async () => {
  isCalling = true;
  restarts.restart();
  restarts.restart('again');
  await vi.advanceTimersByTimeAsync(600_000);
  expect(done).toEqual([]);
  isCalling = false;
  await vi.advanceTimersByTimeAsync(10_000);
  expect(done).toEqual(['softphone off', 'loadapp']);
});

test('a text that asks for a restart waits for a meeting, and who hasn’t read it yet can still be called', async () => {
  const { facts } = await import('../core/facts.ts');
  facts.isInMeet = () => true;
  restarts.restart('', 'Your account information has been updated.', 'Account');
  await vi.advanceTimersByTimeAsync(600_000);
  expect(pressOk).toBeUndefined();
  facts.isInMeet = () => false;
  await vi.advanceTimersByTimeAsync(600_000);
  expect(done).toEqual([]);
  isCalling = true;
  pressOk!();
  await vi.advanceTimersByTimeAsync(600_000);
  expect(done).toEqual([]);
  isCalling = false;
  await vi.advanceTimersByTimeAsync(10_000);
  expect(done).toEqual(['softphone off', 'loadapp']);
});

test('a user who logs out doesn’t have to read the text first', async () => {
  restarts.restart('', 'Your account information has been updated.', 'Account');
  await vi.advanceTimersByTimeAsync(1000);
  restarts.restart();
  await vi.advanceTimersByTimeAsync(10_000);
  pressOk!();
  await vi.advanceTimersByTimeAsync(10_000);
  expect(done).toEqual(['softphone off', 'loadapp']);
});

test.each([
  ['', 'loadapp:authFailed'],
  ['Your account information has been updated.', 'loadapp'],
])(
  'whom the server refuses is called no more, whatever they have yet to read: "%s"',
  async (text, command) => {
    const { SERVICES } = await import('../server/services/index.ts');
    const { Locale } = await import('../core/locale.ts');
    Object.assign(Locale, { S: { RestartRequiredAuthFail: 'Authentication failed.' } });
    const { CommsFailError } = await import('../server/errors.ts');
    SERVICES.getDestinations = () => CommsFailError.Reject({ status: 403, statusText: '', body: '' });
    if (text) restarts.restart('', text);
    await restarts.onAuthFail();
    await restarts.onAuthFail();
    await vi.advanceTimersByTimeAsync(10_000);
    expect(done).toEqual(['softphone off']);
    pressOk!();
    await vi.advanceTimersByTimeAsync(10_000);
    expect(done.at(-1)).toBe(command);
  },
);

test('the latest changes are saved before the app is loaded again', async () => {
  const { kivo } = await import('../core/kivo.ts');
  Object.assign(kivo, { nativeFunc: () => done.push(...device.files.keys()) });
  Ferrun.getIsEnabled = () => false;
  PSP.supported = () => false;
  restarts.restart();
  await vi.advanceTimersByTimeAsync(1000);
  expect(done).toEqual(['settings.txt']);
});
