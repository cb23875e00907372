import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { en } from '../../../lang/en.ts';
import { Device } from '../../server/settings/device.fixture.ts';

// Loaded before the time of a test runs.
import './automatic-login.ts';

let app: Awaited<ReturnType<Device['start']>>;
let device: Device;
let status: number;
/** When the stored login was tried again, in minutes since the start. */
let tries: number[];
let offline: boolean;

beforeEach(async () => {
  device = new Device();
  app = await device.start('android');
  const { MODEL } = await import('../../application/model/index.ts');
  const { WSP } = await import('../../server/socket/index.ts');
  const { COMMS } = await import('../../server/http/index.ts');
  const { Locale } = await import('../../core/locale.ts');
  Object.assign(Locale, en);
  vi.useFakeTimers();
  const begin = Date.now();
  [tries, offline, status] = [[], false, WSP.WSP_ConnectionFailed];
  Object.assign(COMMS, { setServer() {} });
  Object.assign(WSP, {
    login: async (...[, , , onStatus]: [unknown, unknown, unknown, (status: number) => void]) =>
      onStatus(status),
    getStatus: () => status,
    reset() {},
  });
  Object.assign(MODEL, {
    async connectToWSP() {
      tries.push(Math.floor((Date.now() - begin) / 60_000));
      if (status !== WSP.WSP_Success) throw new Error('closed');
    },
  });
  Object.assign(app.kivo.app, { loginLight: async () => (offline = true) });
  for (const [name, value] of [
    ['server_ip', 'uc.test'],
    ['user_name', 'ann'],
    ['password', 'pw1'],
  ] as const) {
    app.SETTINGS.setAccountValue(name, value);
  }
});
afterEach(() => void vi.useRealTimers());

const minutes = (count: number) => vi.advanceTimersByTimeAsync(count * 60_000);

test.each([
  ['is back', 1],
  ['refuses the credentials', -1],
])('while the app is offline, the server is tried each minute until it %s', async (_, end) => {
  const { logInAlone } = await import('./automatic-login.ts');
  logInAlone();
  await minutes(4.5);
  expect(offline).toBe(true);
  expect(tries).toEqual([2, 3, 4]);
  status = end;
  await minutes(10);
  expect(tries).toEqual([2, 3, 4, 5]);
});

test('an automatic login is retried when a starting server refuses its requests', async () => {
  const { logInAlone } = await import('./automatic-login.ts');
  const { endLogin } = await import('./login-attempt.ts');
  const { CommsFailError } = await import('../../server/errors.ts');
  const login = vi.fn().mockRejectedValue(new CommsFailError({ status: 401, statusText: '', body: '' }));
  Object.assign(app.kivo.app, { login });
  status = 1;
  logInAlone();
  await minutes(0.5);
  expect(login).toHaveBeenCalledTimes(3);
  endLogin();
});

test('another login ends the tries', async () => {
  const { logInAlone } = await import('./automatic-login.ts');
  const { endLogin } = await import('./login-attempt.ts');
  logInAlone();
  await minutes(2.5);
  endLogin();
  await minutes(10);
  expect(tries).toEqual([2]);
});

test.each([
  ['was refused', () => device.stored.set('loginRefused', 'true')],
  ['was ended', () => device.stored.set('prevSession', '{"hostname":"uc.test"}')],
])('a stored login that %s doesn’t open the app offline', async (_, happens) => {
  const { logInAlone } = await import('./automatic-login.ts');
  happens();
  logInAlone();
  await minutes(10);
  expect([offline, tries]).toEqual([false, []]);
});
