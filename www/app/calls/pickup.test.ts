import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import type { BannerOptions } from '../widgets/notices/banners.ts';
import { startCalls, type Stage } from './calls.fixture.ts';
import type { CtiCallEvent } from './model/cti-event.ts';

const { banners } = vi.hoisted(() => ({ banners: new Set<BannerOptions>() }));
vi.mock('../widgets/notices/banners.ts', async (original) => ({
  ...(await original()),
  createPickupCallNotifiDialog: (options: BannerOptions) => (
    banners.add(options),
    { dismiss: () => banners.delete(options) }
  ),
}));

let stage: Stage;
const sounds = new Set<string>();
const dialled: string[] = [];

beforeAll(async () => {
  stage = await startCalls();
  const { kivo } = await import('../core/kivo.ts');
  Object.assign(kivo, {
    playSound: (file: string) => (sounds.add(file), file),
    stopSound: (file: string) => sounds.delete(file),
  });
  Object.assign(stage.NOTIFICATIONS, {
    getNotificationSetting: () => true,
    notifyPickupCall() {},
    clearPickupCall() {},
  });
  Object.assign(stage.PHONE_UI, { makePhoneCall: (number: string) => dialled.push(number) });
});
beforeEach(() => {
  vi.useFakeTimers();
  stage.PICKUPCALL.onGroupPickupCallCleared();
  stage.reset();
  Object.assign(stage.USER.account, { notificationDelayTime: 2, groupCallPickupFAC: '*8' });
});
afterEach(() => void vi.useRealTimers());

function deliver(more: CtiCallEvent = {}, seconds = 2): void {
  const event = { DI2_CALLING_DEVICE_DN: '2004', DI2_CALLED_DEVICE_DN: '2002', displayOption: '3' };
  stage.PICKUPCALL.onGroupPickupCallDelivered({ ...event, ...more });
  vi.advanceTimersByTime(seconds * 1000);
}
const shown = () => [...banners].map(({ title, text }) => `${title} ${text}`);
const ringing = () => [...sounds].map((file) => file.split('/').at(-1));

test.each([
  ['showAll', '2004 via 2002'],
  ['1', '2004 via Unknown'],
  ['2', 'Unknown via 2002'],
  ['nonsense', 'Unknown via Unknown'],
])('the option %s shows "%s"', (displayOption, expected) => {
  deliver({ displayOption });
  expect(shown()).toEqual([expected]);
});

test('a call that is gone within the delay never shows; a second takes the place and the time of the first', () => {
  deliver({}, 1);
  stage.PICKUPCALL.onGroupPickupCallCleared({});
  vi.advanceTimersByTime(5000);
  expect([shown(), ringing()]).toEqual([[], []]);
  deliver({ notificationVisibleTime: '5' }, 9);
  deliver({ DI2_CALLING_DEVICE_DN: '2005', notificationVisibleTime: '30' }, 31);
  expect([shown(), ringing()]).toEqual([['2005 via 2002'], ['PushRing.wav']]);
  vi.advanceTimersByTime(1000);
  expect([shown(), ringing()]).toEqual([[], []]);
});

test('the end of one call leaves the announcement of another, unless the server names none', () => {
  const first = { DI2_CALLING_DEVICE_DN: '2005', DI2_CALLED_DEVICE_DN: '2002' };
  deliver(first);
  deliver();
  stage.PICKUPCALL.onGroupPickupCallCleared(first);
  expect([shown(), ringing()]).toEqual([['2004 via 2002'], ['PushRing.wav']]);
  stage.PICKUPCALL.onGroupPickupCallCleared({});
  expect([shown(), ringing()]).toEqual([[], []]);
});

test('when a second call is gone, the first one shows again while it rings', () => {
  deliver({ notificationVisibleTime: '30' }, 1);
  const second = { DI2_CALLING_DEVICE_DN: '2005' };
  deliver(second);
  expect(shown()).toEqual(['2005 via 2002']);
  stage.PICKUPCALL.onGroupPickupCallCleared(second);
  expect([shown(), ringing()]).toEqual([['2004 via 2002'], ['PushRing.wav']]);
  vi.advanceTimersByTime(30_000);
  expect([shown(), ringing()]).toEqual([[], []]);
});

test.each([
  ['Received 71_1 RING', []],
  ['Established 71_1 ACTIVE', ['call_waiting.wav']],
])('beside the call %s it rings with %j', (report, expected) => {
  stage.report(report);
  deliver();
  expect([banners.size, ringing()]).toEqual([1, expected]);
});

test('the banner takes the call that it shows, also while another waits', () => {
  stage.USER.account.pbxType = 'KOLBREK_Q8820';
  deliver();
  deliver({ DI2_CALLED_DEVICE_DN: '2007' }, 1);
  [...banners][0]!.callback!();
  expect([dialled, ringing()]).toEqual([['*82002'], []]);
});
