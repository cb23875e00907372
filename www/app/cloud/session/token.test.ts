import { afterEach, expect, test, vi } from 'vitest';
import { Device } from '../../server/settings/device.fixture.ts';

const answer = { accessToken: 'a', refreshToken: 'r', expiresIn: 60, tokenType: 'Bearer' };
const refusal = (status: number) => ({ data: { status } });

afterEach(() => {
  vi.useRealTimers();
  vi.doUnmock('../../deploy/cloud-sign-in/authentication.ts');
});

test.each([
  ['is renewed before it is used', [answer], 1, 'after r'],
  ['is asked for until the server is back', [refusal(503), refusal(429), {}, answer], 4, 'after r'],
  ['is soon there after a long while without', [...Array(12).fill({}), answer], 13, 'after r'],
  ['is asked for once when there is none', [refusal(404)], 1, 'failed'],
  ['is given up after seven failures', [refusal(503)], 7, 'failed'],
])('the server’s token %s', async (_case, answers: object[], times, outcome) => {
  const refresh = async (token: { refresh_token: string }) => ({
    access_token: `after ${token.refresh_token}`,
  });
  vi.doMock('../../deploy/cloud-sign-in/authentication.ts', () => ({
    authentication: () => ({ refresh }),
    logCorrelationId() {},
  }));
  const { kivo } = await new Device().start();
  Object.assign(kivo, { app: { networkState: 2 } });
  const { SERVICES } = await import('../../server/services/index.ts');
  const { getFerrunToken } = await import('./token.ts');
  let asked = 0;
  const getUserFerrunToken = async () => {
    const next = answers[asked++] ?? answers.at(-1)!;
    if ('data' in next) throw next;
    return next;
  };
  Object.assign(SERVICES, { getUserFerrunToken });
  vi.useFakeTimers();

  const result = getFerrunToken().then(
    (token) => token.access_token,
    () => 'failed',
  );
  await vi.advanceTimersByTimeAsync(600_000);
  expect([await result, asked]).toEqual([outcome, times]);
});
