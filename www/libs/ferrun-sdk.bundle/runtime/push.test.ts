import { expect, test } from 'vitest';
import {
  AndroidNotifyWrapper,
  FirebaseMessagingWrapper,
  IosNotifyWrapper,
  type PushMessage,
  type TokenChangeEvent,
} from './push.ts';
import type { Stream } from './stream.ts';

const applicationId = 'app';

function heard<T>(stream: Stream<T>): T[] {
  const values: T[] = [];
  stream.subscribe((value) => void values.push(value));
  return values;
}

/** The part of an iOS shell that the app uses. */
function iosShell() {
  const listeners: [string, (event: unknown) => unknown][] = [];
  const calls: string[] = [];
  return {
    calls,
    addEventListener: (name: string, listener: (event: unknown) => unknown) =>
      void listeners.push([name, listener]),
    consumeBackgroundQueue: () => void calls.push('queue'),
    registerPushKit: () => void calls.push('PushKit'),
    requestPermissions: () => void calls.push('permissions'),
    tell: (event: string, data: unknown) =>
      listeners.filter(([name]) => name === event).map(([, listener]) => listener(data)),
  };
}

test('each push of an iPhone goes to one of the two wrappers, which tells the shell what to finish', () => {
  const ios = iosShell();
  const wrappers = [false, true].map(
    (usePushkit) => new IosNotifyWrapper({ applicationId, usePushkit, ios }),
  );
  const [plain, voip] = wrappers.map((wrapper) => heard(wrapper.asMessageObservable()));
  const push = (data: PushMessage, type?: string) =>
    ios.tell('notificationReceivedBackground', {
      getData: () => data,
      getMessage: () => 'text',
      getPushType: () => type,
    });
  expect(push({ finish: 'f1' })).toEqual(['f1', undefined]);
  expect(push({ payload: { finish: 'f2' } }, 'voip')).toEqual([undefined, 'f2']);
  expect(plain).toEqual([{ payload: 'text', finish: 'f1' }]);
  expect(voip).toEqual([{ payload: { finish: 'f2' } }]);
  expect(ios.calls).toEqual(['queue', 'permissions', 'queue', 'PushKit']);
});

test('a refused registration rejects waits for a token, until one arrives', async () => {
  const ios = iosShell();
  const wrapper = new IosNotifyWrapper({ applicationId, usePushkit: false, ios });
  const waiting = wrapper.getToken();
  ios.tell('remoteNotificationsRegistrationFailed', 'denied');
  await expect(waiting).rejects.toBe('denied');
  await expect(wrapper.getToken()).rejects.toBe('denied');
  ios.tell('remoteNotificationsRegistered', 't1');
  expect(await wrapper.getToken()).toBe('t1');
});

test('an Android shell is asked for its token when none is known, and may answer at once', async () => {
  const tokens = ['', 't1'];
  let tell: (token: string) => void;
  const wrapper = new AndroidNotifyWrapper({
    applicationId,
    android: {
      setRegistrationTokenUpdateListener: (listener) => (tell = listener),
      setNotificationReceivedListener: () => {},
      consumeBackgroundQueue: () => {},
      refreshToken: () => tell(tokens.shift()!),
    },
  });
  const changes = heard(wrapper.asTokenObservable());
  expect([await wrapper.getToken(), await wrapper.getToken(), await wrapper.getToken()]).toEqual([
    '',
    't1',
    't1',
  ]);
  expect(changes).toEqual<TokenChangeEvent[]>([
    { oldToken: undefined, newToken: '' },
    { oldToken: '', newToken: 't1' },
  ]);
});

test('a refreshed Firebase token replaces the known one', async () => {
  const tokens = ['t1', 't2'];
  let refresh = () => {};
  const fcm = {
    getToken: async () => tokens.shift(),
    onTokenRefresh: (listener: () => void) => (refresh = listener),
    onMessage: () => {},
  };
  const wrapper = new FirebaseMessagingWrapper({ applicationId, fcm });
  expect([await wrapper.getToken(), await wrapper.getToken()]).toEqual(['t1', 't1']);
  const change = wrapper.asTokenObservable().first();
  refresh();
  expect(await change).toEqual({ oldToken: 't1', newToken: 't2' });
  expect(await wrapper.getToken()).toBe('t2');
});
