import { expect, test, vi } from 'vitest';
import { kivo } from '../../core/kivo.ts';
import { user } from '../../server/user/state.ts';
import { useDatastore } from '../../store/datastore.ts';
import { authenticate, FOREIGN_TOKEN } from './authenticate.ts';

const platform = vi.hoisted(() => ({ setToken() {}, getToken() {}, logout() {}, whoAmI: vi.fn() }));
vi.mock('../../deploy/cloud-sign-in/authentication.ts', () => ({
  authentication: () => platform,
  logCorrelationId() {},
}));

test.each([
  ['their own id in capitals', 'A1', undefined],
  ['somebody else', 'b1', FOREIGN_TOKEN],
])('a token in which the platform sees %s', async (_, principalId, refusal) => {
  Object.assign(kivo, { app: { networkState: 2 } });
  user.account = { ferrunGuid: 'a1' };
  const noData = { deleteAllWZChatData: async () => {}, addWZChatToken: async () => {} };
  useDatastore(noData as never);
  platform.whoAmI.mockResolvedValue({ principalId });
  const token = { access_token: 't', refresh_token: 'r', token_type: 'Bearer' };
  expect(await authenticate(token).catch((reason: unknown) => reason)).toBe(refusal);
});
