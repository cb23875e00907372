import type { Page } from 'playwright-core';
import { beforeAll, expect, test } from 'vitest';
import { grantFor } from '../dev/servers/company/cloud.ts';
import { startCompany } from '../dev/servers/start.ts';
import type { Ferrun } from '../www/libs/ferrun-sdk.bundle/host.ts';
import type { MqttClient as Client } from '../www/libs/mqtt/mqtt-client.ts';
import { useBrowser } from './browser.ts';
import { useCompany } from './company.ts';
import { startPhone } from './phone.ts';
import { letPass, roundTrip, stopClock } from './page-time.ts';

const company = useCompany();
const browser = useBrowser(company.browserArgs);
const plainBrowser = useBrowser();

/** The SDK hands on all that comes, and here each change is counted. */
const once = { isDoubling: false };
beforeAll(() => company.servers.actions.setPublications(once));

/** Globals of the page's scripts, followed by those of `openWindow`. */
declare const ferrun: Ferrun;
declare const MqttClient: typeof Client;
declare const notify: ReturnType<Ferrun['createNotify']>;
declare const chat: InstanceType<Ferrun['ChatService']>;
declare const subscribe: () => Promise<{ subscriptionId: string }>;
declare const changeToken: (token: string) => void;

/**
 * Opens the app's page with only its SDK, signed in through the company's own server. It shows each message when
 * it arrives. With a push token, it acts as a phone.
 */
async function openWindow(
  login: string,
  { token = '', page = browser.newPage(), address = company.address } = {},
) {
  const opened = await page;
  await opened.route(/\/app\.js/, (route) => route.fulfill({ body: '' }));
  await opened.goto(address);
  await opened.evaluate(
    async ([name, pushToken]) => {
      const headers = { authorization: `Basic ${btoa(`${name}:pw1`)}` };
      const given = await (await fetch('/kvt/rest/api/v1/me/ferrun/token', { headers })).json();
      await ferrun.Config.authentication.setToken({
        access_token: given.accessToken,
        refresh_token: given.refreshToken,
        token_type: given.tokenType,
      });

      const nativeNotifications = {
        setRegistrationTokenUpdateListener(listener: (text: string) => void) {
          Object.assign(globalThis, { changeToken: listener });
        },
        setNotificationReceivedListener() {},
        consumeBackgroundQueue() {},
        refreshToken: () => changeToken(pushToken!),
      };
      const websocket = {
        deviceId: `window/${name}`,
        mqttClientFactory: (url: string, id: string) => new MqttClient(url, id),
        autoReconnect: true,
      };
      const firebase = { applicationId: 'dravix-android', nativeNotifications };
      const made = ferrun.createNotify({ websocket, firebase: pushToken ? firebase : undefined });
      Object.assign(globalThis, { notify: made, chat: new ferrun.ChatService() });

      const topic = chat.notifications();
      const messages = () =>
        topic
          .beginSubscribe()
          .appendResource({ type: 'conversations' })
          .appendResource({ type: 'messages' })
          .endSubscribe({ transport: 'websocket', expiryDateTime: new Date(Date.now() + 60_000) });
      Object.assign(globalThis, { subscribe: messages });
      topic.asChangedObservable({ subscription: await messages() }).subscribe((message) => {
        const line = document.createElement('p');
        line.textContent = (message as { body: string }).body;
        document.body.append(line);
      });
    },
    [login, token],
  );
  return opened;
}

const person = (login: string) => company.servers.company.names.get(login)!;
const cloud = () => company.servers.company.cloud;
const subscriptionsOf = (login: string) => cloud().publisher.subscriptionsOf(person(login).guid);
const room = () => cloud().rooms.chatOf([person('bob').guid], grantFor(person('ann'))).room;
const post = (author: string, body: string) => cloud().rooms.post(room(), grantFor(person(author)), { body });

/** Writes to the room of Ann and Bob from this window. */
const write = (page: Page, text: string) =>
  page.evaluate(
    async ([conversationId, body]) => {
      await chat.createMessage({ conversationId: conversationId!, body: { body: body! } });
    },
    [room().record.conversationId, text],
  );

/** The times of the requests with this name, in seconds after the given moment. */
const askedSince = (moment: number, name: string) =>
  company.servers.arrivals
    .of(name)
    .map(({ time }) => (time.getTime() - moment) / 1000)
    .filter((seconds) => seconds > 0);

test('a message shows in the other window at once, also after the process cut all sockets', async () => {
  const ann = await openWindow('ann');
  const bob = await browser.newPage();
  await bob.clock.install();
  await openWindow('bob', { page: Promise.resolve(bob) });
  // The clock of Bob's window stands still. Whatever needs no timer must appear all the same.
  await stopClock(bob);
  for (const text of ['One', 'Two', 'Three']) {
    await write(ann, text);
    await bob.getByText(text, { exact: true }).waitFor();
  }
  await bob.clock.resume();

  const cut = Date.now();
  cloud().publisher.cut();
  await expect.poll(() => askedSince(cut, 'mqtt subscribe').length, { timeout: 5000 }).toBe(2);
  for (const seconds of askedSince(cut, 'notifications GET /subscriptions')) {
    expect(seconds).toBeGreaterThan(0.95);
  }
  await write(bob, 'Back again');
  await ann.getByText('Back again').waitFor();
});

test('listeners of a subscription that the service has lost get the events of the next one', async () => {
  const bob = await openWindow('bob');
  const [forgotten] = subscriptionsOf('bob');
  cloud().publisher.remove(forgotten!.subscriptionId);
  const next = await bob.evaluate(() => subscribe());
  expect(next.subscriptionId).not.toBe(forgotten!.subscriptionId);
  post('ann', 'A week later');
  await bob.getByText('A week later').waitFor();
});

test('a phone whose page is closed gets pushes, also under a new token, until it signs off', async () => {
  const { port } = company.servers;
  const [phone, renewed] = [await startPhone(port, 'fcm-1'), await startPhone(port, 'fcm-2')];
  let bob = await openWindow('bob', { token: 'fcm-1' });
  await bob.evaluate(async (userId) => {
    await chat
      .notifications()
      .beginSubscribe()
      .appendResource({ type: 'conversations', target: '[^/-]+' })
      .appendResource({ type: 'messages' })
      .endSubscribe({
        transport: 'fcm',
        publicationFilter: `$.publications[?(@.content.createdBy != '${userId}')]`,
      });
  }, person('bob').guid);
  await bob.close();
  post('bob', 'My own');
  post('ann', 'Are you there?');
  await expect.poll(() => phone.pushes.map(({ content }) => content.body)).toEqual(['Are you there?']);

  bob = await openWindow('bob', { token: 'fcm-1' });
  const pushed = () => subscriptionsOf('bob').filter(({ transport }) => transport === 'fcm');
  const [{ publicationFilter, subjectFilter }] = pushed() as [ReturnType<typeof pushed>[0]];
  await bob.evaluate(async () => {
    await notify.getDeviceSubscriptions();
    const moved = notify
      .asDiagnosticsObservable()
      .filter(({ type }) => type === 'Resubscribe')
      .first();
    changeToken('fcm-2');
    await moved;
  });
  expect(pushed()).toMatchObject([{ deviceId: 'fcm-2', publicationFilter, subjectFilter }]);
  post('ann', 'And now?');
  await expect.poll(() => renewed.pushes.map(({ content }) => content.body)).toEqual(['And now?']);
  expect(phone.pushes).toHaveLength(1);

  await bob.clock.install();
  await bob.evaluate(async () => {
    await notify.unsubscribeDevice();
    await notify.disconnect();
  });
  const listings = () => company.servers.arrivals.of('notifications GET /subscriptions').length;
  const before = listings();
  expect(subscriptionsOf('bob')).toEqual([]);
  await letPass(bob, 1800);
  await roundTrip(bob);
  expect(listings()).toBe(before);
  phone.switchOff();
  renewed.switchOff();
});

test('a debug page over plain http finds the platform at its own host', async () => {
  const servers = await startCompany();
  servers.actions.setPublications(once);
  const page = plainBrowser.newPage();
  const ann = await openWindow('ann', { page, address: `http://localhost:${servers.port}/` });
  const { cloud: platform, names } = servers.company;
  const bob = names.get('bob')!;
  const { room: own } = platform.rooms.chatOf([names.get('ann')!.guid], grantFor(bob));
  platform.rooms.post(own, grantFor(bob), { body: 'Hello over http' });
  await ann.getByText('Hello over http').waitFor();
  await servers.close();
});
