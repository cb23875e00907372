import { beforeEach, expect, test, vi } from 'vitest';

// Loaded before the time of a test runs.
import './deploy.ts';

/** What the configuration server offers when it is asked again, and how often it was. */
const server = vi.hoisted(() => ({ list: [] as unknown, asked: [] as string[] }));

vi.mock('../config/xhr.ts', () => ({
  async configXhr(url: string) {
    server.asked.push(url);
    return { value: server.list, request: { status: 200 } };
  },
}));
vi.mock('./config-url.ts', () => ({ getConfigUrl: async (_: string, token: string) => ({ url: token }) }));

let selfDeploy: typeof import('./deploy.ts').selfDeploy;

beforeEach(async () => {
  vi.resetModules();
  server.asked = [];
  ({ selfDeploy } = await import('./deploy.ts'));
  const { USER } = await import('../../server/user/index.ts');
  USER.account = { pbxPNI: '7' };
});

const offer = (dn?: string, expires = 300) => ({
  dn,
  expires,
  link: `dravix://edd?deployu=config.uc.test:8443&token=for-${dn}`,
});
const ann = { host: 'uc.test', login: 'ann', password: 'pw1', contactID: 'c100', destinations: [] };

/** The token that an expired entry of this number is deployed with, or the failure's code. */
async function deployExpired(dn: string | undefined, credentials = ann): Promise<unknown> {
  let token: unknown;
  const done = selfDeploy({ dn, expiresTime: 0 }, credentials, ({ url }) => (token = url));
  return done.then(
    () => token,
    ({ code, xhrStatus }) => code ?? `status ${xhrStatus}`,
  );
}

test.each([
  ['the same number', '82', [offer('81'), offer('82')], 'for-82'],
  ['the number behind the node’s prefix', '782', [offer('81'), offer('82')], 'for-82'],
  ['the same number before a prefixed one', '782', [offer('782'), offer('82')], 'for-782'],
  ['no number, one offer', undefined, [offer('81')], 'for-81'],
  ['no number, two offers', undefined, [offer('81'), offer('82')], 46],
  ['a number that is gone', '83', [offer('81'), null, 5], 46],
  ['an offer that has expired on arrival', '81', [offer('81', 60)], 40],
  ['an offer without a life', '81', [{ ...offer('81'), expires: undefined }], 40],
  ['an offer without a link', '81', [{ dn: '81', expires: 300 }], 40],
  ['a link with a code', '81', [{ ...offer('81'), link: `dravix://redirectserver?authtoken=${1e15}` }], 40],
  ['an error for a list', '81', { error: 'no' }, 'status 200'],
])('an expired entry is asked for once more: %s', async (_, dn, list, outcome) => {
  server.list = list;
  expect(await deployExpired(dn)).toBe(outcome);
  expect(server.asked).toHaveLength(1);
});

test('after a query that led to nothing there is no further one', async () => {
  server.list = [];
  expect([await deployExpired('81'), await deployExpired('81')]).toEqual([46, 40]);
  expect(server.asked).toHaveLength(1);
});

test('typed text stays in its place in the address', async () => {
  await deployExpired('81', { ...ann, login: 'Ann/../x?', contactID: 'cnorth#109' });
  expect(server.asked).toEqual(['https://uc.test/jxrapi/v1/getLink/ann%2F..%2Fx%3F/cnorth%23109']);
});
