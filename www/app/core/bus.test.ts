import { expect, test, vi } from 'vitest';
import * as bus from './bus.ts';
import { platformWith } from './platform.fixture.ts';
import { slots } from './slots.ts';

const { Messenger } = bus;

test('objects get a message first, then functions, then views, even if one of them fails', () => {
  const heard: string[] = [];
  const errors: string[] = [];
  slots.PLATFORM_PLUGIN = platformWith({ log: (_level, tag, text) => errors.push(`${tag}: ${text}`) });
  const fail = (who: string) => () => {
    heard.push(who);
    throw new Error(who);
  };
  const receivers = [fail('function'), () => heard.push('second function')];
  const listener = { onMessage: fail('object') };
  Messenger.setViewTree(() => heard.push('view'));
  for (const receiver of receivers) Messenger.addAppMessageListenerFunc(receiver);
  Messenger.addAppMessageListener(listener);
  Messenger.addAppMessageListener(listener);

  Messenger.sendBroadcastMessage({ name: 'resize' });

  expect(heard).toEqual(['object', 'function', 'second function', 'view']);
  expect(errors).toEqual([
    'Messenger: sendBroadcastMessage() callback error: Error: object',
    'Messenger: sendBroadcastMessage() callback func error: Error: function',
  ]);
  Messenger.removeAppMessageListener(listener);
  for (const receiver of receivers) Messenger.removeAppMessageListenerFunc(receiver);
  Messenger.setViewTree(() => {});
  slots.PLATFORM_PLUGIN = null;
});

/** Adds the listeners a, b and c, which record what they hear. `act` runs inside b. */
function listenWhile(act: (listeners: Record<string, bus.MessageHandler>) => void): string {
  const heard: string[] = [];
  const hear = (who: string) => () => void heard.push(who);
  const listeners = {
    a: hear('a'),
    b: () => {
      heard.push('b');
      if (heard.length < 9) act(listeners);
    },
    c: hear('c'),
    d: hear('d'),
  };
  const { a, b, c } = listeners;
  for (const listener of [a, b, c]) Messenger.addAppMessageListenerFunc(listener);
  Messenger.sendBroadcastMessage({ name: 'resize' });
  for (const listener of Object.values(listeners)) Messenger.removeAppMessageListenerFunc(listener);
  return heard.join('');
}

const { addAppMessageListenerFunc: add, removeAppMessageListenerFunc: remove } = Messenger;

test.each<[what: string, act: Parameters<typeof listenWhile>[0], heard: string]>([
  ['who removes itself takes nobody along', ({ b }) => remove(b!), 'abc'],
  ['who removes an earlier one takes nobody along', ({ a }) => remove(a!), 'abc'],
  ['who is removed hears no more', ({ c }) => remove(c!), 'ab'],
  ['who is added hears the message too', ({ d }) => add(d!), 'abcd'],
  ['who leaves and returns hears it once', ({ b }) => (remove(b!), add(b!)), 'abc'],
])('%s', (_what, act, heard) => {
  expect(listenWhile(act)).toBe(heard);
});

test('a message sent inside a receiver is delivered whole before the outer one goes on', () => {
  const heard: string[] = [];
  const stop = new AbortController();
  bus.on('resize', () => Messenger.sendBroadcastMessage({ name: 'rotate' }), stop.signal);
  Messenger.addAppMessageListenerFunc(({ name }) => heard.push(name));
  Messenger.setViewTree(({ name }) => heard.push(`view ${name}`));
  Messenger.sendBroadcastMessage({ name: 'resize' });
  expect(heard).toEqual(['rotate', 'view rotate', 'resize', 'view resize']);
  stop.abort();
  Messenger.setViewTree(() => {});
});

test('posted messages arrive later, in order, and only while the signal lasts', async () => {
  const heard: number[] = [];
  const stop = new AbortController();
  bus.on('commsstate', ({ queued }) => heard.push(queued), stop.signal);
  Messenger.postBroadcastMessage({ name: 'commsstate', queued: 1 });
  Messenger.postBroadcastMessage({ name: 'commsstate', queued: 2 });
  expect(heard).toEqual([]);
  await expect.poll(() => heard).toEqual([1, 2]);
  stop.abort();
  Messenger.sendBroadcastMessage({ name: 'commsstate', queued: 3 });
  expect(heard).toEqual([1, 2]);
});

test('posted messages keep their order when the browser swaps their timers', () => {
  const heard: number[] = [];
  const stop = new AbortController();
  bus.on('commsstate', ({ queued }) => heard.push(queued), stop.signal);
  const timers: (() => void)[] = [];
  vi.stubGlobal('setTimeout', (run: () => void) => timers.push(run));
  for (const queued of [1, 2, 3]) Messenger.postBroadcastMessage({ name: 'commsstate', queued });
  vi.unstubAllGlobals();
  const [first, second, third] = timers;
  for (const run of [second!, first!, third!]) run();
  expect(heard).toEqual([1, 2, 3]);
  stop.abort();
});

test('the compiler knows the pages, and what each needs', () => {
  const wrong: bus.Message[] = [
    // @ts-expect-error: there is no such page
    { name: 'showSubPage', view: 'keypad' },
    // @ts-expect-error: whose group?
    { name: 'showSubPage', view: 'groupedit' },
    // @ts-expect-error: a field that the keypad doesn't read
    { name: 'showSubPage', view: 'phonekeypad', msg: { digits: '1' } },
    // @ts-expect-error: a page of the main area has another name there
    { name: 'showPage', pageName: 'contactedit' },
    // @ts-expect-error: a field that the contacts don't read
    { name: 'showPage', pageName: 'contacts', initMsg: { text: 'Ann' } },
  ];
  expect(wrong).toHaveLength(5);
});
