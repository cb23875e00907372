import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { Device } from './device.fixture.ts';

const device = new Device();
let app: Awaited<ReturnType<Device['start']>>;

beforeEach(async () => {
  app = await device.start();
});
afterEach(async () => {
  vi.useRealTimers();
  await app.SETTINGS.save();
});

const HTTP = 1;
const SOCKET = 2;
const TYPED = 3;

/** Whether a password is valid after what happened to it, for its user. */
test.each([
  ['refused by the socket, asked by the requests', [['refuse', SOCKET]], HTTP, false],
  [
    'accepted by the other channel only',
    [
      ['refuse', SOCKET],
      ['accept', HTTP],
    ],
    HTTP,
    false,
  ],
  [
    'accepted by the channel that refused it',
    [
      ['refuse', SOCKET],
      ['accept', SOCKET],
    ],
    HTTP,
    true,
  ],
  [
    'refused by both, accepted by one',
    [
      ['refuse', HTTP],
      ['refuse', SOCKET],
      ['accept', SOCKET],
    ],
    SOCKET,
    false,
  ],
  [
    'refused by both, accepted by both',
    [
      ['refuse', HTTP],
      ['refuse', SOCKET],
      ['accept', SOCKET],
      ['accept', HTTP],
    ],
    SOCKET,
    true,
  ],
  [
    'refused by both, then typed by the user',
    [
      ['refuse', TYPED],
      ['accept', TYPED],
    ],
    HTTP,
    true,
  ],
] as const)('%s', (_, events, channel, valid) => {
  const { SETTINGS } = app;
  for (const [event, type] of events) {
    if (event === 'refuse') SETTINGS.invalidatePassword('secret', type, 'anna@css.example');
    else SETTINGS.validatePassword('secret', type, 'anna');
  }
  expect(SETTINGS.isPasswordValid('secret', channel, 'anna')).toBe(valid);
  expect(SETTINGS.isPasswordValid('secret', channel, 'berta')).toBe(true);
});

test("an accepted new password clears the refusals of the user's old ones, and nobody else's", () => {
  const { SETTINGS } = app;
  SETTINGS.invalidatePassword('old', HTTP, 'anna');
  SETTINGS.invalidatePassword('other', HTTP, 'berta');
  SETTINGS.validatePassword('new', HTTP, 'anna');
  SETTINGS.validatePassword('other', HTTP, 'anna');
  expect(SETTINGS.isPasswordValid('old', HTTP, 'anna')).toBe(true);
  expect(SETTINGS.isPasswordValid('other', HTTP, 'berta')).toBe(false);
});

test('a refusal lasts for five minutes', () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  const authorization = `Basic ${btoa('anna:secret')}`;
  app.SETTINGS.invalidatePasswordAuth(authorization, HTTP);
  vi.advanceTimersByTime(300_000);
  expect(app.SETTINGS.isPasswordValidAuth(authorization, SOCKET)).toBe(false);
  vi.advanceTimersByTime(1);
  expect(app.SETTINGS.isPasswordValidAuth(authorization, SOCKET)).toBe(true);
});

test('neither file nor log names a refused password', async () => {
  app.SETTINGS.invalidatePassword('topsecret', HTTP, 'anna');
  app.SETTINGS.isPasswordValid('topsecret', HTTP, 'anna');
  app.SETTINGS.printSettingsToLog();
  expect(JSON.stringify(app.settings)).not.toContain('topsecret');
  expect(device.logged.join()).not.toContain('topsecret');
});

test('a cloud token is valid while the socket takes it and its renewal works', () => {
  const { SETTINGS, WZAUTHMODEL } = app;
  let outcome: 0 | 1 = 0;
  vi.spyOn(WZAUTHMODEL, 'didTokenRefreshFail').mockImplementation(() => outcome);
  SETTINGS.setAuthProvider('Ferrun');
  SETTINGS.invalidatePassword('token', HTTP, 'anna');
  expect(SETTINGS.isPasswordValid('token', HTTP)).toBe(true);
  outcome = 1;
  expect(SETTINGS.isPasswordValid('token', HTTP)).toBe(false);
  outcome = 0;
  SETTINGS.invalidatePassword('token', SOCKET, 'anna');
  expect(SETTINGS.isPasswordValid('token', HTTP)).toBe(false);
});
