import { beforeEach, expect, test, vi } from 'vitest';
import type * as Sdk from '../index.ts';

/** Gives the director's answer, and the requests that were sent. */
let director: () => Response | Promise<Response>;
let sent: string[];
let ferrun: typeof Sdk;

beforeEach(async () => {
  vi.resetModules();
  ferrun = await import('../index.ts');
  sent = [];
  director = () => hosts([]);
  const entries = new Map([['@vorlund/token', '{"access_token":"a"}']]);
  ferrun.Config.storage = new ferrun.StorageService({
    getItem: (key) => entries.get(key),
    setItem: (key, value) => void entries.set(key, value),
    removeItem: (key) => void entries.delete(key),
  });
  ferrun.Config.fetch = {
    fetch: async (url) => {
      sent.push(url);
      return url.includes('//director') ? director() : new Response('');
    },
  };
});

const hosts = (items: { name: string; host: string }[]) =>
  new Response(JSON.stringify({ _embedded: { items } }), { headers: { 'content-type': 'application/json' } });
const asked = () => sent.filter((url) => url.includes('//director'));
const call = () => new ferrun.ChatService().getStatus({});

test('concurrent first calls ask the director once, and go to the hosts that it names', async () => {
  director = () => hosts([{ name: 'chat', host: 'chat7.test:8443' }]);
  await Promise.all([call(), call(), call()]);
  expect(asked()).toEqual(['https://director.api.dravix.example/2018-07-01/services?$filter=rank eq 1']);
  expect(sent.slice(1)).toEqual(Array(3).fill('https://chat7.test:8443/2017-09-01/_status'));
});

test.each(['', 'evil.test/x?', 'user@evil.test', '  '])(
  'the bearer token does not go to the host %j',
  async (host) => {
    director = () => hosts([{ name: 'chat', host }]);
    await call();
    expect(sent.at(-1)).toBe('https://chat.api.dravix.example/2017-09-01/_status');
  },
);

test('a director that fails is asked again, one that names nobody is not', async () => {
  director = () => new Response('', { status: 500 });
  await call();
  await call();
  expect(asked()).toHaveLength(2);
  director = () => hosts([]);
  await call();
  await call();
  expect(asked()).toHaveLength(3);
});

test('a director without an answer holds the requests up for 30 s', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  director = () => new Promise(() => {});
  const answer = call();
  await vi.advanceTimersByTimeAsync(30_000);
  await answer;
  expect(sent.at(-1)).toBe('https://chat.api.dravix.example/2017-09-01/_status');
  vi.useRealTimers();
});

test('a stage fixes the address; a cloud that is no host name counts as none', async () => {
  ferrun.Config.stage = 'x';
  ferrun.Config.cloud = 'evil.test/';
  await call();
  expect(sent).toEqual(['https://chat-x.api.dravix.example/2017-09-01/_status']);
});

test('the authentication service shares the hosts that others ask for, and never asks', async () => {
  director = () => hosts([{ name: 'authentication', host: 'auth7.test' }]);
  const { authentication } = ferrun.Config;
  await authentication.getStatus({});
  expect(sent).toEqual(['https://authentication.api.dravix.example/2017-09-01/_status']);
  await call();
  await authentication.getStatus({});
  expect(sent.at(-1)).toBe('https://auth7.test/2017-09-01/_status');
});

test("the chat library's build sends through its host or not at all", async () => {
  vi.resetModules();
  const library = await import('../../ferrun-chat/sdk/index.ts');
  expect(library.Config.httpService).toBeUndefined();
  await expect(new library.ChatService().getStatus({})).rejects.toThrow();

  const { Config } = ferrun;
  library.Config.cloud = Config.cloud;
  library.Config.httpService = Config.httpService;
  library.Config.authentication = Config.authentication;
  await new library.ChatService({ http: Config.httpService }).getStatus({});
  expect(sent.at(-1)).toBe('https://chat.api.dravix.example/2017-09-01/_status');
});
