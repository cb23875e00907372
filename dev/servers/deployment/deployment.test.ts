/*
 * Plays the client's side of the deployment against a running server. The helpers build on each
 * other: a nonce is answered to get a token, the token redeems a code for a configuration token
 * and a URL, and that token fetches the configuration, which is decrypted here. Each test starts
 * its own company, so used tokens and closed codes do not carry over. One test needs no server and
 * checks the encryption alone with fixed input.
 */
import { createDecipheriv, createHash } from 'node:crypto';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { buildSettings } from '../../../www/start/settings.ts';
import { startCompany, type Running } from '../start.ts';
import { ask, type Reply } from '../strict-client.ts';
import { seal } from './configuration.ts';

let company: Running;
beforeEach(async () => {
  company = await startCompany();
});
// Restores the real clock here rather than in the test, so that it happens even after a failure.
// The promise is returned so that the next test waits for the server to close.
afterEach(() => {
  vi.useRealTimers();
  return company.close();
});

/**
 * Reaches the same port under the second redirect server's name, so the host header alone tells
 * the servers apart.
 */
const secondHost = { host: new URL(buildSettings.redirectServers[1]!).host };

async function nonceOf(headers = {}): Promise<string> {
  return (await ask(company.port, 'GET /api/v1/nonce?eptype=2', { headers })).json.nonce;
}

/**
 * Reads the first eight hex digits of the hash as a number and keeps its last four decimal digits:
 * 0000ffff is 65535, which gives 5535.
 */
function answer(nonce: string): number {
  const hash = createHash('sha256')
    .update(nonce + buildSettings.nonceConstant)
    .digest('hex');
  return Number.parseInt(hash.slice(0, 8), 16) % 10_000;
}

async function token(): Promise<string> {
  const nonce = await nonceOf();
  return (await ask(company.port, `GET /api/v1/token?nonce=${nonce}&secret=${answer(nonce)}`)).json.token;
}

/**
 * Fetches a fresh token unless one is passed in, since each attempt uses one up. An empty PIN
 * leaves the parameter out altogether.
 */
const redeem = async (code: string, pin = '', own?: string) =>
  (
    await ask(
      company.port,
      `GET /api/v1/getconfigtokenandurl/${code}?token=${own ?? (await token())}${pin && `&pin=${pin}`}`,
    )
  ).json;

/** Decrypts an answer like a client, with only what the answer contains. */
function open(reply: Reply, field: string, api: string, bearer: string): unknown {
  // Rounds the reply's own Date header as the server does. Taking the local clock instead could
  // fail when a minute ends between the two.
  const minute = reply.headers.date!.replace(/\d\d GMT$/, '00 GMT');
  const key = createHash('sha256')
    .update(api + minute + bearer + reply.json.nonce)
    .digest();
  const bytes = Buffer.from(reply.json[field], 'base64');
  // The first 16 bytes are the IV, and the rest is the encrypted text.
  const decipher = createDecipheriv('aes-256-cbc', key, bytes.subarray(0, 16));
  return JSON.parse(Buffer.concat([decipher.update(bytes.subarray(16)), decipher.final()]).toString());
}

test('a code leads to the encrypted configuration', async () => {
  const { configtoken, url } = await redeem('5550000001');
  const path = 'GET /jxrapi/v1/getconfigforuser';
  expect(url).toBe(`http://127.0.0.1:${company.port}`);
  const reply = await ask(company.port, `${path}?version=9.6.1`, {
    headers: { authorization: `Bearer ${configtoken}` },
  });
  const tree = open(reply, 'config', 'v1/getconfigforuser', configtoken);
  expect(tree).toMatchObject({
    general: { config_version: 7 },
    accounts: { 'name of account': { zam: { user_name: 'Ann', password: 'pw1', auth_provider: 'ZAM' } } },
  });
  // The route for old clients gives the same tree unencrypted, and the configuration token still
  // works a second time.
  expect((await ask(company.port, `${path}/${configtoken}?version=7.0.0`)).json).toEqual(tree);
  const unknown = await ask(company.port, path, { headers: { authorization: 'Bearer x' } });
  expect(unknown.json).toEqual({ error: 'configtoken not found' });
});

test('answers are encrypted as clients expect it', () => {
  const parts = {
    api: 'v1/getTokenAndUrl',
    date: 'Mon, 04 Jan 2027 08:30:17 GMT',
    bearer: 'tmp-1',
    nonce: 'n-1',
  };
  // The bytes 15 down to 0, in place of random ones, so that the result can be compared with a
  // fixed text. The date has 17 seconds, which also covers the rounding.
  const iv = Buffer.from([...Array(16).keys()].map((at) => 15 - at));
  expect(seal('{"configtoken":"c-1","url":"https://127.0.0.13"}', parts, iv)).toBe(
    'Dw4NDAsKCQgHBgUEAwIBAOehv6EOhJNmutk0/ZpO1OkWh45kyqgmDsw5VMP6Vu4KJKK0VEwmApji8MeSGhts6tHVCR0inyBxzuflCm7gUqE=',
  );
});

test('nonces and tokens are good once, at the server that gave them', async () => {
  const nonce = await nonceOf();
  const exchange = (secret: number, headers = {}) =>
    ask(company.port, `GET /api/v1/token?nonce=${nonce}&secret=${secret}`, { headers });
  // The wrong server refuses the nonce but does not use it up, as the next exchange succeeds. The
  // third fails because the second has spent it.
  expect((await exchange(answer(nonce), secondHost)).status).toBe(401);
  expect((await exchange(answer(nonce))).status).toBe(200);
  expect((await exchange(answer(nonce))).status).toBe(401);
  const other = await nonceOf();
  // One more than the right answer is surely wrong, and the remainder keeps it within four digits:
  // 9999 becomes 0.
  expect(
    (await ask(company.port, `GET /api/v1/token?nonce=${other}&secret=${(answer(other) + 1) % 10_000}`))
      .status,
  ).toBe(401);

  const own = await token();
  // Even an unknown code spends the token, so the valid code after it is refused too.
  expect(await redeem('1', '', own)).toEqual({ error: 'Authtoken not found' });
  expect(await redeem('5550000001', '', own)).toEqual({ error: 'INVALID TOKEN' });
  const late = await token();
  // Only Date is replaced, so the timers that the network may need go on running. The server
  // shares this process and sees the later time too.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 61_000 });
  expect(await redeem('5550000001', '', late)).toEqual({ error: 'TOKEN EXPIRED' });
});

test('three wrong PINs close a code', async () => {
  // Asking without a PIN does not count as a wrong try: three more follow before the code closes.
  // After that, 2468 brings no other answer.
  expect(await redeem('5550000002')).toEqual({ error: 'Need PIN' });
  expect(await redeem('5550000005', '2468')).toHaveProperty('configtoken');
  expect(await redeem('5550000002', '1')).toEqual({ error: 'Wrong PIN' });
  expect(await redeem('5550000002', '2')).toEqual({ error: 'Wrong PIN' });
  expect(await redeem('5550000002', '3')).toEqual({ error: 'Close PIN' });
  expect(await redeem('5550000002', '2468')).toEqual({ error: 'Close PIN' });
});

test('a link brings the configuration to one other device', async () => {
  // The login is Ann's own but the contact is not, and both must fit.
  expect((await ask(company.port, 'GET /jxrapi/v1/getLink/ann/c101', { as: 'ann:pw1' })).status).toBe(403);
  const entry = (await ask(company.port, 'GET /jxrapi/v1/getLink/ann/c100', { as: 'ann:pw1' })).json;
  expect(entry).toMatchObject({ firstname: 'Ann' });
  // Ann has no softphone number here, so she gets the single link without one.
  expect(entry).not.toHaveProperty('dn');
  expect(entry.link.length).toBeGreaterThan(45);
  const bearer = /token=(.*)$/.exec(entry.link)![1]!;
  const headers = { authorization: `Bearer ${bearer}` };
  const reply = await ask(company.port, 'GET /jxrapi/v1/getTokenAndUrl', { headers });
  const { configtoken } = open(reply, 'tokenAndUrl', 'v1/getTokenAndUrl', bearer) as { configtoken: string };
  // Looks into the server's own map to see that the new token stands for Ann.
  expect(company.company.configurationTokens.get(configtoken)!.person.login).toBe('ann');
  // The first request has used up the device token, so the same header now finds nothing. This
  // error comes unencrypted.
  expect((await ask(company.port, 'GET /jxrapi/v1/getTokenAndUrl', { headers })).json).toEqual({
    error: 'token not found',
  });
});
