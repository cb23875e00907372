import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { startClient, type SentRequest } from './client.fixture.ts';

let client: Awaited<ReturnType<typeof startClient>>;
beforeEach(async () => {
  client = await startClient();
  vi.useFakeTimers();
});
afterEach(() => void vi.useRealTimers());

const names = () => client.sent.map(({ name }) => name);
const request = (name: string) => client.sent.find((sent) => sent.name === name)!;
/** Posts a request that nobody waits for. */
function post(name: string, lowPriority = false): Promise<unknown> {
  const reply = client.COMMS.request('Test', name, {}, '', lowPriority);
  reply.catch(() => {});
  return reply;
}
const turn = () => vi.advanceTimersByTimeAsync(0);
const noAnswer = (status: number, statusText = '') => ({
  errorType: -2,
  data: { status, statusText, body: '' },
});

test('what the user waits for leaves at once; the rest goes one by one', async () => {
  post('sync1', true);
  post('sync2', true);
  post('call');
  post('chat');
  await turn();
  expect(names()).toEqual(['sync1', 'call', 'chat']);
  request('call').answer(200);
  await turn();
  expect(names()).toHaveLength(3);
  request('sync1').answer(500);
  await turn();
  expect(names().at(-1)).toBe('sync2');
});

test('a silent server costs 30 seconds, and the next request goes', async () => {
  const silent = post('sync1', true);
  post('sync2', true);
  await vi.advanceTimersByTimeAsync(29_999);
  expect(names()).toEqual(['sync1']);
  await vi.advanceTimersByTimeAsync(1);
  await expect(silent).rejects.toMatchObject({ errorType: -4 });
  expect(names()).toEqual(['sync1', 'sync2']);
});

test('a request that cannot be sent fails, and the next one goes', async () => {
  const broken = client.COMMS.xhrRequest('https://[broken', 'GET', undefined, undefined, undefined, true);
  post('sync', true);
  await expect(broken).rejects.toMatchObject({ errorType: -3, data: expect.any(TypeError) });
  expect(names()).toEqual(['sync']);
});

test('a change of the server drops the requests for the old one', async () => {
  const { COMMS } = client;
  const running = post('sync1', true);
  const waiting = post('sync2', true);
  await turn();
  // A request that can't be cancelled.
  const late = request('sync1');
  late.abort = () => {};
  const opening = post('opening');
  COMMS.setServer('new.test', 'bob', 'pw2');
  await expect(waiting).rejects.toMatchObject(noAnswer(0));

  post('sync3', true);
  post('sync4', true);
  late.answer(200);
  await turn();
  expect(names()).toEqual(['sync1', 'sync3']);
  expect(request('sync3')).toMatchObject({
    url: 'https://new.test/kvt/json/JsonServlet',
    headers: { authorization: COMMS.auth() },
  });
  await vi.advanceTimersByTimeAsync(30_000);
  await expect(running).rejects.toMatchObject({ errorType: -4 });
  await expect(opening).rejects.toMatchObject({ errorType: -4 });
});

test('the same server and user keep what waits', async () => {
  post('sync1', true);
  post('sync2', true);
  client.COMMS.setServer('uc.test', 'ann', 'pw1');
  await turn();
  request('sync1').answer(200);
  await turn();
  expect(names()).toEqual(['sync1', 'sync2']);
});

test('requests under way survive a new token, which the host shell gets, too', async () => {
  const tell = vi.spyOn(client.slots.PLATFORM_PLUGIN!, 'setServerUriAndAuth');
  const saving = post('save');
  await turn();
  client.SETTINGS.setAuthProvider('Ferrun');
  client.COMMS.setPassword('ann', 'token2');
  expect(tell).toHaveBeenCalledWith(client.COMMS.restUri(), `Basic ${btoa('ann:token2')}`);
  request('save').answer(200);
  await expect(saving).resolves.toBe(undefined);
});

test.each<[reply: string, outcome: object]>([
  ['', { value: undefined }],
  ['{"result":{"id":1}}', { value: { result: { id: 1 } } }],
  ['%7B%22a%22%3A%22b+c%22%7D', { value: { a: 'b c' } }],
  ['<html>Sign in to the hotel</html>', { errorType: -1, data: '<html>Sign in to the hotel</html>' }],
  ['{"apperror":{"code":"X"}}', { errorType: 0, data: { apperror: { code: 'X' } } }],
  ['{"status":"Login failed"}', { errorType: 0, data: { status: 'Login failed' } }],
  ['{"status":"fine"}', { value: { status: 'fine' } }],
])('a good status with %s', async (text, outcome) => {
  const settled = post('ask').then(
    (value) => ({ value }),
    ({ errorType, data }) => ({ errorType, data }),
  );
  await turn();
  request('ask').answer(200, text);
  expect(await settled).toEqual(outcome);
});

test('a reply that is no JSON stands in no log: it may be a secret', async () => {
  const reply = post('ask');
  await turn();
  request('ask').answer(200, 'qT7-4711');
  await expect(reply).rejects.toMatchObject({ errorType: -1, data: 'qT7-4711' });
  expect(client.device.logged.join()).not.toContain('4711');
});

test('the account’s credential goes to its own server only', async () => {
  const { COMMS, SERVICES, USER } = client;
  USER.account = { voiceMailbox: '2001', vmPassword: '1234' };
  const own = COMMS.auth();
  const posted: [Promise<unknown>, authorization: string | undefined, mailbox?: string][] = [
    [SERVICES.getAdminSettings(), own],
    [COMMS.xhrRequest('/kvt/rest/api/v1/x', 'GET', 'uc.test'), own],
    [COMMS.xhrRequest('/kvt/rest/api/v1/x', 'GET', 'elsewhere.test'), undefined],
    [COMMS.xhrRequest('https://uc.test.evil.test/'), undefined],
    [SERVICES.resetPassword('new', 'ann', 'token', 't1'), undefined],
    [SERVICES.getCloudVersion('https://uc.test:8443'), undefined],
    [SERVICES.getNetworkHelperLogs(), undefined],
    [COMMS.webRequest('services/x'), own, '2001:1234'],
    [
      COMMS.webRequest('', undefined, 'GET', '', '', false, 'https://meet.test/1', 'id', '', false, true),
      'Basic aWQ6',
    ],
  ];
  await turn();
  for (const [index, [reply, authorization, mailbox]] of posted.entries()) {
    reply.catch(() => {});
    const { headers, url } = client.sent[index] as SentRequest;
    expect([url, headers.authorization, headers['x-vorlund-qxm-authorization']]).toEqual([
      url,
      authorization,
      mailbox,
    ]);
    client.sent[index]!.answer(200);
  }
});
