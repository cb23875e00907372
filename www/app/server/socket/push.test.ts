import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { startCompany, type Running } from '../../../../dev/servers/start.ts';
import { settle, startClient } from './session.fixture.ts';

let servers: Running;
let client: Awaited<ReturnType<typeof startClient>>;

beforeEach(async () => {
  servers = await startCompany();
});
afterEach(async () => {
  client.WSP.reset();
  vi.useRealTimers();
  await servers.close();
});

/** A device whose user wants to hear of some events. */
async function deviceWith(platform: 'android' | 'ios', wanted: string[]) {
  client = await startClient(servers.port, platform);
  const { SETTINGS, kivo } = client;
  const names = ['chat', 'chat_preview', 'missedcall', 'voicemail', 'incoming', 'fmc'] as const;
  for (const name of names) SETTINGS.set(`notify.${name}`, wanted.includes(name));
  SETTINGS.set('general.use_softphone', true);
  Object.assign(kivo.app, { androidPushSupportedServer: true, androidPushSupportedDevice: true });
  return (type: string, enable = true) =>
    client.WSP.configurePush('t0ken', 'app', 'team', 'live', type, true, enable);
}

async function registrations(): Promise<any[]> {
  await settle();
  return servers.arrivals.of('push enablePushService').map(({ body }) => JSON.parse(body).message);
}

test('a phone registers for what its user wants to hear of', async () => {
  const register = await deviceWith('android', ['chat', 'chat_preview', 'voicemail', 'incoming']);
  delete client.settings.notify?.fmc;
  await register('');
  await client.login();
  expect(await registrations()).toEqual([]);
  Object.assign(client.USER.account, { softPhone: '2001' });
  client.WSP.clearPush();
  await register('');
  expect(await registrations()).toEqual([
    {
      softphoneDN: '2001',
      enableFlag: true,
      serviceType: 'FCM',
      serviceInfo: 't0ken',
      filter: { filter: ['chat', 'chat-preview', 'vm', 'fmc', 'ehducall', 'call', 'sipreg'] },
      clientId: expect.stringMatching(/^[\da-f]{32}$/),
    },
  ]);
  expect(client.device.logged.join()).not.toContain('t0ken');
});

test('Apple’s two push types have different events, and a duplicate registration within 5 s isn’t sent', async () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  const register = await deviceWith('ios', ['chat', 'incoming']);
  await register('APNV');
  await client.login();
  await register('APNV');
  await register('APNV');
  vi.setSystemTime(Date.now() + 5000);
  await register('APNV');
  await register('APN');
  await register('other');
  const sent = await registrations();
  expect(sent.map(({ serviceType, filter }) => [serviceType, ...filter.filter])).toEqual([
    ['APNV', 'call', 'sipreg'],
    ['APNV', 'call', 'sipreg'],
    ['APN', 'chat', 'ehducall'],
  ]);
  expect(sent[0]).toMatchObject({ appId: 'app', env: 'live', teamIdApple: 'team' });
});
