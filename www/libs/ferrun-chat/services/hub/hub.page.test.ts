import { Subject } from 'rxjs';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { pause } from '../../../../app/core/utils/waiting.ts';
import type { PolicyTestRequest } from '../../../ferrun-sdk.bundle/authentication/records.ts';
import { ids, message } from '../../records/message.fixture.ts';
import { Services } from '../index.ts';
import { EchoWindow } from './echo-window.ts';
import * as routes from './routing.ts';

beforeEach(() => {
  vi.useFakeTimers();
  vi.spyOn(console, 'info').mockImplementation(() => {});
  vi.spyOn(console, 'error').mockImplementation(() => {});
});
afterEach(() => void vi.useRealTimers());

test.each<[string, (services: Services) => unknown]>([
  ['it is revived', ({ session }) => expect(session.revive()).toBe(true)],
  ['the host has a list', ({ listSync }) => void listSync.handleConversationListDb([])],
])('without a channel the hub fails after 11 s, and waits again when %s', (_, revive) => {
  const services = new Services();
  const { hub } = services;
  vi.advanceTimersByTime(10_999);
  expect(hub.ready$.value).toBe('waiting');
  vi.advanceTimersByTime(1);
  expect(hub.ready$.value).toBe('failed');
  revive(services);
  expect(hub.ready$.value).toBe('waiting');
});

test('a start that an ending view has cut short begins again with the next view', () => {
  const { hub, session } = new Services();
  hub.reset();
  session.reset();
  expect([session.revive(), session.revive()]).toEqual([true, false]);
  vi.advanceTimersByTime(11_000);
  expect(hub.ready$.value).toBe('failed');
});

test('one refusal by a service that restarts doesn’t end the sign-in, and a proxy’s page is none', async () => {
  const whoAmI = vi.fn().mockRejectedValueOnce({ statusCode: 503 }).mockResolvedValue({ principalId: 'u1' });
  vi.stubGlobal('ferrun', { Config: { authentication: { whoAmI, getToken: async () => ({}) } } });
  const { session } = new Services();
  void session.getClaims();
  await vi.advanceTimersByTimeAsync(2000);
  expect([session.userId, session.ready$.value]).toEqual(['u1', 'ready']);
  whoAmI.mockResolvedValue('<html>Back soon</html>');
  await session.getClaims();
  vi.unstubAllGlobals();
  expect([session.userId, session.ready$.value]).toEqual(['u1', 'failed']);
});

test('an outage doesn’t forbid editing for the rest of the day', async () => {
  const testPolicy = vi
    .fn(async ({ resources }: PolicyTestRequest) => ({
      results: resources.map((each) => ({ ...each, effect: 'ExplicitAllow' })),
    }))
    .mockRejectedValueOnce(new TypeError('No network'));
  vi.stubGlobal('ferrun', { Config: { authentication: { testPolicy } } });
  const { hub, session } = new Services();
  hub.chat = {} as typeof hub.chat;
  session.ready$.next('ready');
  await session.getEditDeletePolicy();
  await session.getEditDeletePolicy();
  vi.unstubAllGlobals();
  expect(session.allowEditDelete).toBe(true);
});

test('the network’s return is told 5 s late, and not while it is gone again or the host is offline', () => {
  const { hub } = new Services();
  const told: boolean[] = [];
  const network = (event: string, then: number) => {
    dispatchEvent(new Event(event));
    vi.advanceTimersByTime(then);
  };
  hub.online$.subscribe((isOnline) => told.push(isOnline));
  network('online', 4999);
  network('offline', 9000);
  hub.setHostOffline(true);
  network('online', 5000);
  expect([told, hub.isOffline()]).toEqual([[false], true]);
  hub.setHostOffline(false);
  expect(told).toEqual([false, true]);
});

test('for 15 s after its last change, a message corrects stale pages', () => {
  const window = new EchoWindow();
  const page = [message('b', 2), message('a', 1)];
  window.change(message('new', 3));
  window.change(message('elsewhere', 4, { conversationId: 'other' }));
  window.delete('a');
  expect(ids(window.complete('c', page))).toBe('new b');
  vi.advanceTimersByTime(10_000);
  window.change(message('new', 3, { body: 'edited' }));
  vi.advanceTimersByTime(14_999);
  expect(window.complete('c', page).map(({ body }) => body)).toEqual(['edited', 'b', 'a']);
  vi.advanceTimersByTime(1);
  expect(window.recentMessages).toEqual([]);
});

test('a message that was just sent and deleted doesn’t come back with a stale page', () => {
  const { hub } = new Services();
  hub.echoWindow.change(message('a'));
  hub.sendMessagesDeleted('a');
  expect([[], [message('a')]].map((page) => hub.echoWindow.complete('c', page))).toEqual([[], []]);
});

/** A hub whose subscriptions get these statuses; the others are placed. */
function subscribing(answers: Record<string, number>) {
  const { hub } = new Services();
  const asked: string[] = [];
  const beginSubscribe = (subscriptionId = '') => ({
    appendResource: ({ type }: { type: string }) => beginSubscribe(`${subscriptionId}/${type}`),
    async endSubscribe() {
      asked.push(subscriptionId);
      const statusCode = answers[subscriptionId] ?? answers.all;
      if (statusCode) throw Object.assign(new Error('Refused'), { statusCode });
      return { subscriptionId };
    },
  });
  const notifications = () => ({ beginSubscribe, asObservable: () => new Subject() });
  const getSubscriptions = async ({ $Filter }: { $Filter: string }) => {
    await pause(1000);
    return { count: $Filter.split(' or ').length };
  };
  Object.assign(hub, { chat: { notifications }, admin: { notifications }, notify: { getSubscriptions } });
  return { hub, asked };
}

test('a resync only retries failed subscriptions, and permanent failures cause no further one', async () => {
  const answers: Record<string, number> = { '/users': 403, '/attachments': 400, '/contacts': 500 };
  const { hub, asked } = subscribing(answers);
  await hub.subscribeToSubs();
  await vi.advanceTimersByTimeAsync(13_000);
  expect([hub.subscriptionError$.value, hub.lacksSubscriptions]).toEqual(['contacts', true]);

  asked.length = 0;
  answers['/contacts'] = 0;
  void hub.subscribeToSubs(true);
  await vi.advanceTimersByTimeAsync(13_000);
  expect([new Set(asked), hub.lacksSubscriptions]).toEqual([new Set(Object.keys(answers)), false]);

  answers['/users'] = answers['/attachments'] = 0;
  void hub.subscribeToSubs(true);
  await vi.advanceTimersByTimeAsync(1000);
  expect(hub.subscriptionError$.value).toBeNull();
});

test('where all subscriptions were refused, a resync places them anew', async () => {
  const { hub, asked } = subscribing({ all: 401 });
  await hub.subscribeToSubs();
  await vi.advanceTimersByTimeAsync(0);
  await hub.subscribeToSubs(true);
  expect(asked).toHaveLength(14);
});

test('retried subscriptions hold up nothing but that to messages, and no conversation', async () => {
  const answers: Record<string, number> = { '/conversations/messages': 503, '/contacts': 503 };
  const { hub } = subscribing(answers);
  await hub.subscribeToSubs();
  await vi.advanceTimersByTimeAsync(13_000);
  const states: unknown[] = [];
  hub.messageSubscriptionReady$.subscribe((state) => states.push(state));
  answers['/conversations/messages'] = 0;
  const isOver = vi.fn();
  void hub.subscribeToSubs(true).then(isOver);
  await vi.advanceTimersByTimeAsync(1000);
  expect(isOver).toHaveBeenCalled();
  expect(states).toEqual([false, true]);
});

test('fields of a changed user that should be texts and aren’t are dropped', () => {
  const { hub } = new Services();
  const heard: unknown[] = [];
  hub.usersChanged$.subscribe((user) => heard.push(user));
  for (const user of [
    { userId: 'u1', name: 7, displayName: 'Bob', phoneVerified: true },
    { userId: [] },
    'u1',
  ])
    routes.users(hub, { method: 'PUT', subject: '/users/u1', content: { new: user } } as never);
  expect(heard).toEqual([{ userId: 'u1', displayName: 'Bob', phoneVerified: true }]);
});
