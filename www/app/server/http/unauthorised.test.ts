import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { startClient } from './client.fixture.ts';

let client: Awaited<ReturnType<typeof startClient>>;
let restarts: string[];
beforeEach(async () => {
  client = await startClient('browser');
  restarts = [];
  client.USER.account = { contactID: 'c100' };
  Object.assign(client.kivo.app, { onAuthFail: () => restarts.push('authFailed') });
});
afterEach(() => void vi.useRealTimers());

/** Answers the request that was posted last. */
async function answer(status: number, reply: Promise<unknown>): Promise<void> {
  const settled = reply.catch(() => {});
  await Promise.resolve();
  client.sent.at(-1)!.answer(status);
  await settled;
}

test('a 401 has the password checked, and doesn’t block the next requests', async () => {
  const { SERVICES } = client;
  await answer(401, SERVICES.getStatuses());
  expect(restarts).toEqual(['authFailed']);
  await answer(200, SERVICES.getStatuses());
});

test('before there is an account, a refused password isn’t sent again', async () => {
  const { SERVICES, USER, sent } = client;
  USER.account = {} as typeof USER.account;
  await answer(401, SERVICES.getStatuses());
  const refused = { status: 401, statusText: 'Unauthorized', body: '' };
  await expect(SERVICES.getStatuses()).rejects.toMatchObject({ errorType: -2, data: refused });
  expect(sent).toHaveLength(1);
  // Who has lost the password can set a new one.
  await answer(200, SERVICES.resetPassword('new', 'ann', 'token', 't1'));
  expect(sent).toHaveLength(2);
});

test('a 401 for another server or credential doesn’t count against the account', async () => {
  const { COMMS, SERVICES } = client;
  await answer(401, SERVICES.resetPassword('new', 'ann', 'stale token', 't1'));
  await answer(401, SERVICES.getCloudVersion('https://downloads.test'));
  await answer(401, SERVICES.getAccountInfo('elsewhere.test', 'ann', 'pw1'));
  const withOldPassword = SERVICES.getStatuses();
  await Promise.resolve();
  COMMS.setPassword('ann', 'pw2');
  await answer(401, withOldPassword);
  expect(restarts).toEqual([]);
  await answer(200, SERVICES.getStatuses());
});

test('twenty refusals of a cloud token lead to one new token', async () => {
  const { COMMS, SERVICES, SETTINGS, WZAUTHMODEL, sent } = client;
  let tokens = 0;
  let refresh = async () => {};
  Object.assign(WZAUTHMODEL, {
    didTokenRefreshFail: () => 0,
    refreshWzAuthToken: () => refresh().then(() => COMMS.setPassword('ann', `token${++tokens}`)),
  });
  SETTINGS.setAuthProvider('Ferrun');
  vi.useFakeTimers();
  const refuseAll = async () => {
    const from = sent.length;
    for (let count = 0; count < 20; count++) SERVICES.getStatuses().catch(() => {});
    await vi.advanceTimersByTimeAsync(0);
    for (const request of sent.slice(from)) request.answer(401);
    await vi.advanceTimersByTimeAsync(0);
  };

  refresh = () => Promise.reject(new Error('no network'));
  await refuseAll();
  refresh = async () => {};
  await refuseAll();
  expect(tokens).toBe(1);
  // The new token was refused as well: another one would not help.
  await refuseAll();
  expect(tokens).toBe(1);
  await answer(200, SERVICES.getStatuses());
  await refuseAll();
  expect(tokens).toBe(2);
});
