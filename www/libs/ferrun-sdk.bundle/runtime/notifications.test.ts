import { beforeEach, expect, test } from 'vitest';
import type { Publication } from '../notifications/records.ts';
import { refusal, Service } from './channel.fixture.ts';
import type { DiagnosticsEvent } from './diagnostics.ts';
import type { NotificationsService } from './notifications.ts';
import type { AndroidNotifications, PushMessage } from './push.ts';

let service: Service;
beforeEach(() => {
  service = new Service();
});

function listen(notify: NotificationsService) {
  const publications: Publication[] = [];
  const events: DiagnosticsEvent[] = [];
  notify.asMessageObservable().subscribe((publication) => void publications.push(publication));
  notify.asDiagnosticsObservable().subscribe((event) => void events.push(event));
  return { publications, failures: () => events.filter(({ isError }) => isError) };
}

/** A phone with a push token, whose shell passes pushes on. */
function phone(token: string) {
  let receive: (notification: { getData(): PushMessage }) => void;
  let changeToken: (token: string) => void;
  const nativeNotifications: AndroidNotifications = {
    setRegistrationTokenUpdateListener: (listener) => (changeToken = listener),
    setNotificationReceivedListener: (listener) => (receive = listener),
    consumeBackgroundQueue: () => {},
    refreshToken: () => changeToken(token),
  };
  return {
    firebase: { applicationId: 'app', nativeNotifications },
    push: (data: PushMessage) => receive({ getData: () => data }),
    changeToken: (next: string) => changeToken(next),
  };
}

test('subscriptions that start together share one connection', async () => {
  const notify = service.notify();
  const wish = { transport: 'websocket', topic: 't' };
  const made = await Promise.all([notify.subscribe(wish), notify.subscribe(wish)]);
  expect(service.asked.map(({ route }) => route).toSorted()).toEqual([
    'POST /connections',
    'POST /subscriptions',
    'POST /subscriptions',
  ]);
  expect([...service.clients[0]!.topics]).toEqual(
    made.map(({ subscriptionId }) => `device/${subscriptionId}`),
  );
  await notify.unsubscribe(made[0]!);
  expect(service.clients[0]!.topics.size).toBe(1);
  expect(await notify.unsubscribe({ subscriptionId: 'unknown' })).toEqual({ subscriptionId: 'unknown' });
});

test('only fields that the service knows are sent', async () => {
  const wish = { type: 'conversations', subscriptionId: 's1', targetDevice: 'https://hook', topic: 't' };
  await service.notify().subscribe({ ...wish, transport: 'webhook', expiryDateTime: new Date(0) });
  expect(JSON.parse(JSON.stringify(service.asked[0]!.body))).toEqual({
    deviceId: 'https://hook',
    transport: 'webhook',
    topic: 't',
    expiryDateTime: '1970-01-01T00:00:00.000Z',
  });
});

test.each([
  ['webhook', 'Non-device transports must specifiy a targetDevice'],
  ['apns', 'MobileNotify instance was not setup for [apns] transport.'],
  ['websocket', 'mqttSocket is not defined'],
])('%s needs something more', async (transport, message) => {
  const notify = service.notify({ websocket: undefined });
  await expect(notify.subscribe({ transport, topic: 't' })).rejects.toThrow(message);
  expect(service.asked).toEqual([]);
});

const text = '{"topic":"t"}';
test.each<[PushMessage, number, number]>([
  [{ payload: text }, 1, 0],
  [{ payload: '', data: { payload: { topic: 't' } } }, 1, 0],
  [{ default: text }, 1, 0],
  [{}, 0, 0],
  [{ payload: '{' }, 0, 1],
])('a push with %o gives %i publications and %i failures', (push, found, failed) => {
  const { firebase, push: receive } = phone('p1');
  const { publications, failures } = listen(service.notify({ firebase }));
  receive(push);
  expect([publications.length, failures().length]).toEqual([found, failed]);
  if (found) expect(publications).toEqual([{ topic: 't' }]);
});

test('neither a broken message nor a broken listener stops the next', async () => {
  const notify = service.notify();
  await notify.connectMqttSocket();
  notify.asMessageObservable().subscribe(({ topic }) => {
    if (topic === 'x') throw new Error('broken');
  });
  const { publications, failures } = listen(notify);
  const [client] = service.clients;
  for (const payloadString of ['no JSON', 'null', '{"topic":"x"}', text])
    client!.onMessageArrived!({ payloadString });
  expect(publications).toEqual([{ topic: 'x' }, { topic: 't' }]);
  expect(failures().map(({ category, type }) => `${category} ${type}`)).toEqual(
    Array(3).fill('MqttSocket Message'),
  );
});

test('under a new push token everything is subscribed anew, as it was', async () => {
  const device = phone('p1');
  const notify = service.notify({ firebase: device.firebase });
  const wish = {
    transport: 'fcm',
    topic: 't',
    publicationFilter: '$',
    expiryDateTime: '2030-01-01T00:00:00Z',
  };
  const [old] = await Promise.all([
    notify.subscribe(wish),
    notify.subscribe({ ...wish, transport: 'websocket' }),
  ]);
  const moved = notify
    .asDiagnosticsObservable()
    .filter(({ type }) => type === 'Resubscribe')
    .first();
  device.changeToken('p2');
  const { data } = await moved;
  expect(data).toEqual([
    { ...wish, deviceId: 'p2', applicationId: 'app', subscriptionId: expect.any(String) },
  ]);
  expect(service.subscriptions.has(old.subscriptionId)).toBe(false);
  expect(service.subscriptions.size).toBe(2);
});

test('where a subscription can’t be moved to the new token, that is told once the others are', async () => {
  const device = phone('p1');
  const notify = service.notify({ firebase: device.firebase });
  for (const topic of ['t', 'u']) await notify.subscribe({ transport: 'fcm', topic });
  service.meet = (route) => {
    if (!route.startsWith('DELETE')) return;
    service.meet = () => undefined;
    throw refusal(504);
  };
  const failed = notify
    .asDiagnosticsObservable()
    .filter(({ isError }) => isError)
    .first();
  device.changeToken('p2');
  expect(await failed).toMatchObject({ type: 'TokenChange', data: { statusCode: 504 } });
  expect([...service.subscriptions.values()]).toMatchObject([
    { topic: 't', deviceId: 'p1' },
    { topic: 'u', deviceId: 'p2' },
  ]);
});

test('the page of a proxy is taken for no subscription', async () => {
  const http = { request: async () => ({ statusCode: 200, headers: {}, body: '<html>' }) };
  const wish = { topic: 't', transport: 'webhook', deviceId: 'd' };
  await expect(service.notify({ http }).subscribe(wish)).rejects.toThrow('no subscription');
});
