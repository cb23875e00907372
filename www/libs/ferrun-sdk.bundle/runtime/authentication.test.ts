import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { AuthenticationService, type Token } from './authentication.ts';
import { HttpService } from './http-service.ts';
import { Http } from './http.ts';
import { StorageService, type AnyStorage } from './storage.ts';

/** A platform that accepts each refresh token once and knows which access tokens are valid. */
class Platform {
  live = new Set<string>();
  refresh = new Set<string>();
  exchanged: string[] = [];
  down = false;

  issue(): Token {
    const id = crypto.randomUUID();
    const token = { access_token: `a-${id}`, refresh_token: `r-${id}`, token_type: 'Bearer' };
    this.live.add(token.access_token);
    this.refresh.add(token.refresh_token);
    return token;
  }

  http = new Http(
    {
      fetch: async (url, { headers, body }) => {
        await new Promise((resolve) => setTimeout(resolve, 1));
        const json = (status: number, value: unknown) =>
          new Response(JSON.stringify(value), { status, headers: { 'content-type': 'application/json' } });
        if (this.down) return json(503, {});
        if (url.endsWith('/token') && body) {
          const old = new URLSearchParams(String(body)).get('refresh_token')!;
          this.exchanged.push(old);
          return this.refresh.delete(old) ? json(201, this.issue()) : json(401, {});
        }
        const [, access = ''] = (headers as Record<string, string>).authorization?.split(' ') ?? [];
        return this.live.has(access) ? json(200, { access }) : json(401, {});
      },
    },
    () => 0,
  );
}

let platform: Platform;
let entries: Map<string, string>;
const store = (values = entries): AnyStorage => ({
  getItem: (key) => values.get(key),
  setItem: (key, value) => void values.set(key, value),
  removeItem: (key) => void values.delete(key),
});
const service = (values?: Map<string, string>) =>
  new AuthenticationService({
    url: 'https://a',
    http: platform.http,
    store: new StorageService(store(values)),
  });
const request = { method: 'GET', url: 'https://c/conversations' };

beforeEach(() => {
  platform = new Platform();
  entries = new Map();
});

test('any number of refused calls lead to one exchange, and all are answered', async () => {
  const [login, glue, transport] = [service(), service(), service()];
  await login.setToken(platform.issue());
  platform.live.clear();
  const http = new HttpService({ http: platform.http, tokenStore: transport });
  const calls = Array.from({ length: 20 }, () => http.request({ ...request }));
  const answers = await Promise.all([...calls, glue.whoAmI(), login.refresh()]);
  expect(answers).toHaveLength(22);
  expect(platform.exchanged).toHaveLength(1);
  // A later call finds the new token in the store.
  await http.request({ ...request });
  expect(platform.exchanged).toHaveLength(1);
});

test('an older copy of a token is replaced by the newest one', async () => {
  const copy = platform.issue();
  const [login, glue] = [service(new Map()), service()];
  await glue.setToken(copy);
  const renewed = await glue.refresh();
  const again = await login.refresh(copy);
  expect(platform.exchanged).toEqual([copy.refresh_token, renewed.refresh_token]);
  // An old copy is stored. The next start must find the new token all the same.
  await glue.setToken(copy);
  expect(await glue.getToken()).toEqual(again);
});

test('where a renewal names no new refresh token, the old one stays good', async () => {
  const login = service();
  const { refresh_token } = await login.setToken(platform.issue());
  platform.issue = () => {
    platform.refresh.add(refresh_token);
    platform.live.add('next');
    return { access_token: 'next', token_type: 'Bearer' } as Token;
  };
  for (let time = 0; time < 2; time++) expect(await login.refresh()).toMatchObject({ refresh_token });
  expect(await service().getToken()).toMatchObject({ access_token: 'next', refresh_token });
});

test('a new token that could not be stored is not lost', async () => {
  const full = store();
  const authentication = service();
  authentication.store = new StorageService(full);
  await authentication.setToken(platform.issue());
  const write = vi.spyOn(full, 'setItem').mockImplementation(() => {
    throw new Error('full');
  });
  await expect(authentication.refresh()).rejects.toThrow('full');
  write.mockRestore();
  await authentication.refresh();
  expect(new Set(platform.exchanged).size).toBe(2);
});

test('only a refused token signs out, and only those who hold it', async () => {
  const authentication = service();
  await authentication.setToken(platform.issue());
  platform.down = true;
  await expect(authentication.refresh()).rejects.toMatchObject({ statusCode: 503 });
  platform.down = false;
  await expect(
    authentication.refresh({ access_token: 'x', refresh_token: 'x', token_type: '' }),
  ).rejects.toMatchObject({
    statusCode: 401,
  });
  expect(await authentication.hasToken()).toBe(true);
  platform.refresh.clear();
  await expect(authentication.refresh()).rejects.toMatchObject({ statusCode: 401 });
  expect(entries.size).toBe(0);
});

test.each(['nobody', 'another user', 'the same user'])(
  'a renewal ends after a logout, and %s has signed in since',
  async (who) => {
    const [transport, login] = [service(), service()];
    const first = await login.setToken(platform.issue());
    const next = { 'another user': platform.issue(), 'the same user': first }[who];
    const renewed = platform.issue();
    vi.spyOn(transport, 'createToken').mockImplementation(async () => {
      await login.logout();
      if (next) await login.setToken(next);
      return renewed;
    });
    await transport.refresh();
    expect(await login.getToken()).toEqual(next === first ? renewed : next);
  },
);

test('a renewal that is never answered does not hold up the next', async () => {
  const authentication = service();
  await authentication.setToken(platform.issue());
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const lost = vi.spyOn(authentication, 'createToken').mockReturnValueOnce(new Promise(() => {}));
  const outcome = authentication.refresh().catch((failure: unknown) => failure);
  await vi.waitFor(() => expect(lost).toHaveBeenCalled());
  await vi.advanceTimersByTimeAsync(30_000);
  expect(await outcome).toMatchObject({ name: 'TimeoutError' });
  vi.useRealTimers();
  expect(platform.live).toContain((await authentication.refresh()).access_token);
});

test('a token of the caller goes out as it is and is not renewed', async () => {
  const authentication = service();
  await authentication.setToken(platform.issue());
  const http = new HttpService({ http: platform.http, tokenStore: authentication });
  await expect(http.request({ ...request, headers: { authorization: 'Bearer own' } })).rejects.toMatchObject({
    statusCode: 401,
  });
  expect(platform.exchanged).toEqual([]);
});

test('an assumed role gives way to the token before it', async () => {
  const authentication = service();
  const own = await authentication.setToken(platform.issue());
  const assumed = platform.issue();
  vi.spyOn(authentication, 'createTokenWithAssumedRole').mockResolvedValue(assumed);
  await authentication.assumeRole({ role: 'USER' });
  expect(await authentication.getToken()).toEqual(assumed);
  await authentication.revertRole();
  expect(await authentication.getToken()).toEqual(own);
  await expect(authentication.revertRole()).rejects.toThrow('Original token not found');
});

test('a stored text that is no token fails the call and stays', async () => {
  entries.set(AuthenticationService.tokenKey, '{"access_token":');
  const authentication = service();
  await expect(authentication.getToken()).rejects.toThrow();
  expect(entries.size).toBe(1);
});
