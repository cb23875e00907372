import { beforeEach, expect, test } from 'vitest';
import type { Publication } from '../notifications/records.ts';
import { refusal, Service } from './channel.fixture.ts';
import { TopicFocusedNotify, type SubscriptionResource } from './topic.ts';

let service: Service;
let topic: TopicFocusedNotify;
beforeEach(async () => {
  service = new Service();
  const notify = service.notify();
  topic = new TopicFocusedNotify({ notify, topic: 't' });
  await notify.connectMqttSocket();
  service.asked = [];
});

const tell = (publication: Partial<Publication>) => {
  const whole = { topic: 't', method: 'PUT', subject: '/conversations/c1/messages/m1', ...publication };
  service.clients[0]!.onMessageArrived!({ payloadString: JSON.stringify(whole) });
};

const routes = () => service.asked.map(({ route }) => route);
const wish = { type: 'messages', transport: 'webhook', deviceId: 'd' };

test.each<[SubscriptionResource[], string]>([
  [[{ type: 'conversations' }], '/conversations/[^/]+$'],
  [[{ type: 'conversations' }, { type: 'messages' }], '/conversations/[^/]+/messages/[^/]+$'],
  [[{ type: 'conversations', target: '' }], '/conversations$'],
  [
    [{ type: 'conversations', target: '[^/-]+' }, { type: 'messages' }],
    '/conversations/[^/-]+/messages/[^/]+$',
  ],
  [[{ type: 'users', target: 'a.b', escapeTarget: true }], '/users/a\\.b$'],
])('%o become %s', (resources, filter) => {
  const builder = topic.beginSubscribe();
  for (const resource of resources) builder.appendResource(resource);
  expect(builder.createSubjectFilter()).toBe(filter);
});

test('callers share a subscription until the last one gives it back', async () => {
  const first = await topic.subscribe(wish);
  expect(await topic.subscribe(wish)).toBe(first);
  const { subscriptionId } = first;
  expect(await topic.unsubscribe({ subscriptionIds: ['other', subscriptionId, subscriptionId] })).toEqual([]);
  expect(routes()).toEqual(['POST /subscriptions']);
  expect(await topic.unsubscribe({ subscriptions: first })).toEqual([first]);
  expect(service.subscriptions.size).toBe(0);

  await topic.subscribe(wish);
  await topic.subscribe(wish);
  expect(await topic.unsubscribe()).toHaveLength(1);
  expect(topic.getSubscriptions()).toEqual([]);
});

test('a later end prolongs a subscription, or replaces it with all that listens', async () => {
  const heard: unknown[] = [];
  const { subscriptionId } = await topic.subscribe({ ...wish, expiryDateTime: '2030-01-01T00:00:00Z' });
  topic
    .asChangedObservable({ subscription: subscriptionId })
    .subscribe((content) => void heard.push(content));
  const renewed = await topic.subscribe({ ...wish, expiryDateTime: '2030-01-08T00:00:00Z' });
  expect(renewed).toMatchObject({ subscriptionId, expiryDateTime: '2030-01-08T00:00:00Z' });
  expect(routes()).toEqual(['POST /subscriptions', 'PUT /subscriptions/:']);

  // Two weeks without a break, in which the first attempt always fails.
  for (const week of [15, 22]) {
    service.subscriptions.clear();
    const next = () => topic.subscribe({ ...wish, expiryDateTime: `2030-01-${week}T00:00:00Z` });
    service.meet = (route) => route === 'POST /subscriptions' && Promise.reject(refusal(503));
    await expect(next()).rejects.toThrow();
    service.meet = () => undefined;
    tell({ subscription: await next(), content: week });
  }
  expect(heard).toEqual([15, 22]);
  expect(topic.getSubscriptions()).toHaveLength(1);
});

test('a failure says which subscription it was', async () => {
  service.meet = () => Promise.reject(refusal(500, 'x'));
  await expect(topic.subscribe(wish)).rejects.toThrow(
    'Subscription Failed [webhook:/messages/[^/]+$]. Error: [{"statusCode":500,"headers":{},"body":"x"}]',
  );
});

test.each<[Partial<Publication>, unknown[], string[]]>([
  [{ content: 1 }, [1], []],
  [{ method: 'DELETE' }, [], ['m1']],
  [{ content: 1, subject: '/conversations/c1/messages' }, [], []],
  [{ content: 1, subject: '/conversations/c1/messages/m1/reactions/r1' }, [], []],
  [{ content: 1, topic: 'other' }, [], []],
])('of messages, %o changes %o and deletes %o', (publication, changed, deleted) => {
  const heard: unknown[][] = [[], [], []];
  const wanted = { resource: 'messages' };
  topic.asChangedObservable(wanted).subscribe((content) => void heard[0]!.push(content));
  topic.asDeletedObservable(wanted).subscribe((id) => void heard[1]!.push(id));
  topic.asObservable({}).subscribe((any) => void heard[2]!.push(any));
  tell(publication);
  expect(heard).toEqual([changed, deleted, []]);
});
