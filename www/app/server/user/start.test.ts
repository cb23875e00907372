/*
 * Plays logins against a server made of plain functions, and checks which requests go out, what a
 * failure stops and what ends up in the account record. Before each test the operations in
 * `SERVICES` are replaced by ones that note their name in `asked`; a test steers them through
 * `broken` and `account`. `logIn` fetches the account and then starts, the order that `onStart`
 * counts on. The `user` record outlives a test, so fields that a clean start doesn't clear carry
 * over to the next.
 */
import { connectFloors } from '../../application/floors.ts';
import { beforeEach, expect, test, vi } from 'vitest';
import { kivo } from '../../core/kivo.ts';
import { namespace } from '../../core/namespace.ts';
import { Ferrun } from '../../cloud/index.ts';
import type { DataStore } from '../../store/datastore.ts';
import { useDatastore } from '../../store/datastore.ts';
import { SERVICES } from '../services/index.ts';
import { replaceSettings } from '../../core/settings/tree.ts';
import type { Account } from './account-record.ts';
import { USER } from './index.ts';
import { user } from './state.ts';

connectFloors();

/** The server's operations in the order in which they were called, and the name of one that fails. */
let asked: string[];
/**
 * Read when an operation runs, so a test can break or mend the server between two calls.
 */
let broken: string;
let account: Account;

beforeEach(() => {
  asked = [];
  broken = '';
  account = { contactID: 'c100', pbxType: 'VORLUND_7710' };
  const results: Record<string, () => object> = {
    getServerVersion: () => ({ serverVersion: '9.6' }),
    getServerInfo: () => ({ cloudServiceProvider: 'x', qevIntegrated: true }),
    getFeaturesV2: () => ({ feature: ['Chat', 'DeskPhone'] }),
    getDestinations: () => ({ destination: [{ id: 1, label: 'Desk', number: '2001', type: 'DeskPhone' }] }),
    getAccountInfo: () => account,
    setAccountInfo: () => ({}),
    getCtiDevices: () => ({ ctidevice: [] }),
    getTerminalData: () => ({}),
  };
  for (const [name, result] of Object.entries(results)) {
    // The name is noted before the failure, so `asked` also holds the request that failed. The
    // wait lets requests that are sent together all go out before the first one fails.
    const operation = async () => {
      asked.push(name);
      await Promise.resolve();
      if (name === broken) throw Object.assign(new Error(`${name} fails`), { data: { status: 500 } });
      // The version comes bare, the other answers inside `result`. The copy keeps changes to the
      // model's account from reaching the server's.
      return name === 'getServerVersion' ? result() : { result: structuredClone(result()) };
    };
    Object.assign(SERVICES, { [name]: operation });
  }
  Object.assign(kivo, namespace, { app: { throttleStartupRequests: false } });
  const store = async () => {};
  useDatastore({ getInitPromise: store, setValue: store, removeValue: store } as unknown as DataStore);
  replaceSettings({});
});

/**
 * Emptying `asked` in between leaves the requests of the start alone to be compared.
 */
async function logIn(): Promise<void> {
  await USER.getAccountInfo(true);
  asked = [];
  await USER.onStart(true);
}

// Unthrottled, both requests of a pair are out before one fails, so `getDestinations` is listed
// though `getFeaturesV2` failed. Throttled, the failure comes before the next is sent. A failing
// version stops the second pair in both cases.
test.each([
  [false, ['getServerVersion', 'getServerInfo', 'getFeaturesV2', 'getDestinations'], 'getFeaturesV2'],
  [true, ['getServerVersion', 'getServerInfo', 'getFeaturesV2'], 'getFeaturesV2'],
  [false, ['getServerVersion', 'getServerInfo'], 'getServerVersion'],
  [true, ['getServerVersion'], 'getServerVersion'],
])('a start, throttled: %s, ends with what fails', async (throttle, expected, failing) => {
  kivo.app.throttleStartupRequests = throttle;
  await logIn();
  // Removed, like the settings of an older version.
  USER.versions = undefined;
  broken = failing;
  await expect(logIn()).rejects.toThrow(failing);
  // `started` hands out the promise that `onStart` waited for, so late callers get the same
  // failure.
  await expect(USER.started()).rejects.toThrow(failing);
  expect(asked).toEqual(expected);
});

test('a login succeeds without the server’s description, which is fetched again', async () => {
  // The clock must be replaced before the login, as the failed request sets up its repetition
  // during it.
  vi.useFakeTimers();
  // A clean start doesn't clear this field, so a value from an earlier test would hide a missing
  // repetition.
  user.cloudServiceProvider = undefined;
  broken = 'getServerInfo';
  await logIn();
  expect(asked).toContain('getDestinations');
  broken = '';
  await vi.advanceTimersByTimeAsync(5000);
  expect(user.cloudServiceProvider).toBe('x');
  vi.useRealTimers();
});

test('the account says whether the cloud is on, and whether users choose their number', async () => {
  const enabled: boolean[] = [];
  Ferrun.setFerrunEnabled = (on) => void enabled.push(on);
  await logIn();
  account = { pbxType: 'KOLBREK_TQ_SEVEN', pbxSwVersion: '7.3.1b', ferrunEnabledOnServer: true };
  await logIn();
  expect(enabled).toEqual([false, true]);
  // The call server's type stays that of the second login; only its version changes. 7.3.1b passes
  // and 7.3.0-12 doesn't, so the third number counts, while a text without numbers is refused.
  const choose = (pbxSwVersion: string) => {
    Object.assign(USER.account, { pbxSwVersion });
    return USER.isTqSevenFlexibleCLIActivated();
  };
  expect(['7.3.1b', '7.3.0-12', '7.4', 'new', ''].map(choose)).toEqual([true, false, true, false, false]);
});

test('there is one account record: a change keeps what others write on it, and what the server has by then', async () => {
  await USER.getAccountInfo(true);
  // Written on the local record alone: it must survive the update, yet not be sent to the server.
  USER.account.upgradeFromCloud = 'true';
  Object.assign(SERVICES, { setAccountInfo: async (info: Account) => (account = info) });
  await USER.updateAccountInfo({ timeZone: 'Europe/Paris', pbxType: undefined });
  expect(account).toEqual({ contactID: 'c100', timeZone: 'Europe/Paris' });
  expect(USER.account).toEqual({ ...account, upgradeFromCloud: 'true' });
  expect(await USER.getAccountInfo()).toBe(USER.account);

  // Each update sends a whole account. If both began with the same old one, the later would undo
  // the other's field.
  await Promise.all([
    USER.updateAccountInfo({ notificationDelayTime: 5 }),
    USER.updateAccountInfo({ timeZone: 'UTC' }),
  ]);
  expect(account).toMatchObject({ notificationDelayTime: 5, timeZone: 'UTC' });
  await USER.updateAccountInfo({ timeZone: 'Europe/Paris' });

  Object.assign(SERVICES, { setAccountInfo: () => Promise.reject(new Error('refused')) });
  await expect(USER.updateAccountInfo({ timeZone: 'UTC' })).rejects.toThrow('refused');
  // A refused change must not show in the local record, which keeps the value saved before.
  expect(USER.account.timeZone).toBe('Europe/Paris');
});
