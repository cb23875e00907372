import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { startCompany, type Running } from '../../../../dev/servers/start.ts';
import { startClient } from '../../server/socket/session.fixture.ts';
import './index.ts';

let servers: Running;
let client: Awaited<ReturnType<typeof startClient>>;

beforeEach(async () => void (servers = await startCompany()));
afterEach(async () => {
  client.WSP.reset();
  await servers.close();
});

/** A phone, and the steps that may happen to it. */
async function phone(platform: 'android' | 'ios') {
  client = await startClient(servers.port, platform);
  const { PUSH_HANDLER } = await import('./index.ts');
  const { SETTINGS, kivo } = client;
  for (const name of ['notify.chat', 'notify.incoming', 'general.use_softphone'] as const) {
    SETTINGS.set(name, true);
  }
  Object.assign(kivo.app, { androidPushSupportedServer: true, androidPushSupportedDevice: true });
  Object.assign(kivo, { push: { register: vi.fn(), unregister: vi.fn() } });
  const token = (fields: object) => () =>
    PUSH_HANDLER.pushCallback({ type: 'pushToken', appId: 'app', teamIdApple: 'team', ...fields });
  const { nativeCallbacks } = await import('../../application/native-callbacks.ts');
  const steps: Record<string, () => unknown> = {
    early() {
      kivo.app.androidPushSupportedDevice = false;
      nativeCallbacks._pushRegistered('one');
      kivo.app.androidPushSupportedDevice = true;
    },
    link: () => client.login().then(() => PUSH_HANDLER.onWspConnected(true)),
    token: token({ token: 'one', iosType: 'APN' }),
    other: token({ token: 'two', iosType: 'APN' }),
    voip: token({ token: 'voip', iosType: 'APNV', teamIdApple: undefined }),
    untyped: token({ token: 'one' }),
    empty: token({ iosType: 'APN' }),
    softphone: () => PUSH_HANDLER.registerPspToPush(true),
    logout: () => PUSH_HANDLER.unregisterPush(true),
    replaced: () => PUSH_HANDLER.unregisterPush(),
    stays: PUSH_HANDLER.registerAgain,
    option: PUSH_HANDLER.updateServerSettings,
  };
  return steps;
}

/** Once all that the client has sent has arrived. */
async function registered(): Promise<string> {
  const { connection } = await import('../../server/socket/connection.ts');
  await new Promise((resolve) => setImmediate(resolve));
  connection.send({ dest: 'dump' });
  await expect.poll(() => servers.arrivals.of('dump').length).toBe(1);
  const shown = ['chat', 'call'];
  return [...servers.company.pushRegistrations.values()]
    .map(({ serviceType, token, filter }) => [
      serviceType,
      token,
      ...filter.filter((name) => shown.includes(name)),
    ])
    .map((words) => words.join(' '))
    .sort()
    .join(', ');
}

test.each<['android' | 'ios', string, string, boolean?]>([
  ['android', 'token link', 'FCM one chat'],
  ['android', 'early link', 'FCM one chat'],
  ['android', 'link token other', 'FCM two chat'],
  ['android', 'softphone link token', 'FCM one chat call'],
  ['android', 'link empty', ''],
  ['android', 'link token logout option', ''],
  ['android', 'link token replaced', '', false],
  ['android', 'link token replaced replaced stays', 'FCM one chat'],
  ['android', 'replaced link token', 'FCM one chat'],
  ['ios', 'link voip softphone', 'APNV voip call'],
  ['ios', 'voip token link', 'APN one chat, APNV voip'],
  ['ios', 'link untyped', ''],
  ['ios', 'voip token link logout', ''],
])('%s: after "%s" the server holds "%s"', async (platform, order, held, notifies = true) => {
  const steps = await phone(platform);
  for (const step of order.split(' ')) await steps[step]!();
  expect([await registered(), client.SETTINGS.get('notify.chat')]).toEqual([held, notifies]);
});

test('an iPhone hands each token to the cloud’s SDK once, under the name of its build', async () => {
  const steps = await phone('ios');
  const { slots } = await import('../../core/slots.ts');
  const { build } = await import('../../core/build.ts');
  const { getMobileNotify } = await import('./adapters.ts');
  const handlers = new Map<string, (...values: unknown[]) => void>();
  const plugin = {
    registerEventHandler: handlers.set.bind(handlers),
    handleEvent: (name: string, values: unknown[]) => handlers.get(name)?.(...values),
  };
  Object.assign(slots, { IOS_PLUGIN: plugin });
  const heard: string[] = [];
  getMobileNotify().ios!.nativeNotifications!.addEventListener('remoteNotificationsRegistered', (token) =>
    heard.push(token),
  );
  for (const step of ['token', 'voip', 'token', 'other', 'voip']) steps[step]!();
  expect(heard).toEqual(['one', 'two']);

  expect(getMobileNotify().ios!.applicationId).toBe('dravix-internal-ios-production');
  build.settings = { ...build.settings, storeTeamId: 'team' };
  expect(getMobileNotify().ios!.applicationId).toBe('dravix-ios-production');
});
