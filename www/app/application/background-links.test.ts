import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { startCompany, type Running } from '../../../dev/servers/start.ts';
import { settle, startClient, until } from '../server/socket/session.fixture.ts';
import type { CallUiEvent } from '../calls/ui/state.ts';
import type { send } from '../core/bus.ts';

let servers: Running;
let client: Awaited<ReturnType<typeof startClient>>;
let isTalking: boolean;
let tell: typeof send;

beforeEach(async () => {
  servers = await startCompany();
  client = await startClient(servers.port, 'android');
  tell = (await import('../core/bus.ts')).send;
  isTalking = false;
  const { MODEL } = await import('./model/index.ts');
  Object.assign(MODEL, { isStarted: () => true });
  const { CALL_UI } = await import('../calls/ui/index.ts');
  Object.assign(CALL_UI, { isCallActive: () => isTalking });
  Object.assign(client.kivo.app, { androidPushSupportedServer: true, androidPushSupportedDevice: true });
  Object.assign(client.USER, { getTqSevenCLINumbers: async () => {} });
  const { Messenger } = await import('../core/bus.ts');
  Messenger.addAppMessageListener((await import('./background-links.ts')).backgroundListener);
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval', 'Date'] });
  await client.login();
});
afterEach(async () => {
  client.WSP.reset();
  vi.useRealTimers();
  await servers.close();
});

const leave = () => {
  client.kivo.backgrounded = true;
  tell('appPaused', { user: true });
};
const comeBack = () => {
  client.kivo.backgrounded = false;
  tell('appResumed');
};

test('a minute in the background ends the link, and coming back resumes the session', async () => {
  leave();
  await vi.advanceTimersByTimeAsync(59_999);
  await settle();
  expect(client.WSP.isLoggedIn()).toBe(true);
  await vi.advanceTimersByTimeAsync(1);
  await until(() => servers.arrivals.of('proxy disconnect').length);
  expect(client.WSP.getStatus()).toBe(client.WSP.WSP_Closed);
  await vi.advanceTimersByTimeAsync(600_000);
  await settle();
  expect(servers.arrivals.of('proxy attach')).toHaveLength(1);

  servers.actions.push({ to: 'ann', message: { source: 'notif', command: 2006, message: { id: 'a' } } });
  comeBack();
  await until(() => client.notifications().length);
  expect(client.notifications()).toEqual(['a']);
  expect(client.statuses).toEqual([[1, 'detached'], [0], [1, 'attached']]);
});

test('the link stays for a call, and for whoever is back in time', async () => {
  leave();
  await vi.advanceTimersByTimeAsync(30_000);
  comeBack();
  await vi.advanceTimersByTimeAsync(60_000);
  leave();
  isTalking = true;
  await vi.advanceTimersByTimeAsync(120_000);
  expect(client.WSP.isLoggedIn()).toBe(true);
  isTalking = false;
  tell('callUiEvent', { isIdle: true } as CallUiEvent);
  await vi.advanceTimersByTimeAsync(60_000);
  expect(client.WSP.isLoggedIn()).toBe(false);
});
