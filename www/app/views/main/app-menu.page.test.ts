import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { CHATMODEL } from '../../chat/index.ts';
import { build } from '../../core/build.ts';
import { Deferred } from '../../core/deferred.ts';
import { kivo } from '../../core/kivo.ts';
import { METRICS } from '../../core/view/metrics.ts';
import { Ferrun } from '../../cloud/index.ts';
import { settings } from '../../core/settings/tree.ts';
import { DAVAVA } from '../../meet/channels/index.ts';
import { USER } from '../../server/user/index.ts';
import { held } from '../../server/user/state.ts';
import { useDatastore, type DataStore } from '../../store/datastore.ts';
import { closeToast } from '../../widgets/dialogs/ok-dialogs.ts';
import { moments, openFrame, prepareFrame, send } from './frame.fixture.ts';
import type { MainView } from './main-view.ts';

let main: MainView;
/** The answers about the server's chats and the cloud's access. The tests settle both. */
let chats: Deferred<object>;
let signedIn: Deferred<unknown>;
let isCloudOn: boolean;

function settled(answer: object): Deferred<object> {
  const made = new Deferred<object>();
  made.resolve(answer);
  return made;
}

const shown = () =>
  [...main.container.querySelectorAll('.menu-item-text')].map(({ textContent }) => textContent).join(' ');

beforeAll(prepareFrame);
beforeEach(() => {
  chats = new Deferred();
  signedIn = new Deferred();
  isCloudOn = false;
  settings.currentServerVersion = { value: '9.7.1' };
  USER.account = { ferrunGuid: 'g1' };
  Object.assign(CHATMODEL, {
    getConversationsSummary: () => chats.promise,
    getUnreadChatCount: () => 3,
  });
  const nothing = async () => null;
  useDatastore({ getInitPromise: nothing, getJSONValue: nothing } as unknown as DataStore);
  Object.assign(Ferrun, {
    getIsEnabled: () => isCloudOn,
    getFerrunSDK: () => ({}),
    renewOrGetToken: async () => 'token',
    authenticate: () => signedIn.promise,
    getUnreadCount: () => 1,
  });
});
afterEach(() => {
  main.unload();
  vi.restoreAllMocks();
  USER.account = {};
  held.rights = undefined;
  delete settings.currentServerVersion;
});

test.each([
  ['chats first', () => [chats, signedIn]],
  ['meetings first', () => [signedIn, chats]],
])('entries that come late find their places, %s', async (_name, order) => {
  main = await openFrame();
  await expect.poll(shown).toBe('Home Phone Contacts');
  for (const answer of order()) {
    answer.resolve({});
    await moments(3);
  }
  await expect.poll(shown).toBe('Home Phone Messages Meetings Contacts');
});

test('all entries come at once, and none moves later', async () => {
  USER.account = {};
  chats.resolve({});
  const sizes = new Set<number>();
  const observer = new MutationObserver(() => sizes.add(document.querySelectorAll('.menu-item').length));
  observer.observe(document.body, { childList: true, subtree: true });
  main = await openFrame();
  await expect.poll(shown).toBe('Home Phone Messages Contacts');
  observer.disconnect();
  expect([...sizes].filter(Boolean)).toEqual([4]);
});

test('without the cloud there are no meetings, and without the chats’ answer still messages', async () => {
  main = await openFrame();
  signedIn.reject(new Error('refused'));
  chats.reject(new Error('offline'));
  await expect.poll(shown).toBe('Home Phone Messages Contacts');
});

test('if the kinds of messages change, they stay one entry, and their page gives way to the home page', async () => {
  USER.account = { ferrunGuid: 'g1', vorlundMeetingFlag: true, teamworkMode: true };
  chats.resolve({});
  main = await openFrame();
  await expect.poll(shown).toBe('Home Meetings Messages Contacts');
  send({ name: 'showPage', pageName: 'quillo' });
  await moments();
  isCloudOn = true;
  send({ name: 'FerrunEnabledChanged' });
  await moments(6);
  expect([shown(), kivo.app.pages.currentPage]).toEqual(['Home Meetings Messages Contacts', 'notifications']);
  const badges = () =>
    [...main.container.querySelectorAll<HTMLElement>('.nav-badge')].map(
      ({ hidden, textContent }) => !hidden && textContent,
    );
  await expect.poll(badges).toEqual(['2', false, '5', false]);
});

test('the notice of a cloud chat opens no page once the user has left the cloud, but says why', async () => {
  chats.resolve({});
  main = await openFrame();
  send({ name: 'handleChatNotificationClick', convId: 'c1', isFerrun: true, fromPush: true });
  const dialog = () => document.querySelector('dialog:modal');
  await expect.poll(() => dialog()?.textContent).toContain('is now set to Zam');
  closeToast();
  expect(kivo.app.pages.subPageCount?.()).toBe(0);
});

test('a start that asks for the team channels opens them once the kinds of messages are known', async () => {
  vi.spyOn(DAVAVA, 'isAccessible').mockReturnValue(true);
  main = await openFrame();
  send({ name: 'showPage', pageName: 'quillo', showTab: 'davavahome' });
  await moments(3);
  chats.resolve({});
  const chosen = () => main.container.querySelector('.tabs-header [aria-selected=true]')?.textContent;
  await expect.poll(chosen).toBe('Classic Streams');
});

test.each<[string, typeof held.rights, () => unknown]>([
  ['team channels start late', {}, () => vi.spyOn(DAVAVA, 'isAccessible').mockReturnValue(true)],
  [
    'the first text comes to somebody who can’t begin chats',
    { DefaultFeatureProfile: true },
    () => (chats = settled({ 1: {} })),
  ],
])('when %s, that gets its tab, and the page of messages stays', async (_name, rights, bring) => {
  held.rights = rights;
  isCloudOn = true;
  chats.resolve({});
  main = await openFrame();
  await moments(3);
  send({ name: 'showPage', pageName: 'quillo', initMsg: { views: main.menu.messaging } });
  await moments();
  const tabs = () => [...main.container.querySelectorAll('.tabs-header [role=tab]')];
  const before = tabs();
  bring();
  send({ name: 'newChatMessage' });
  const isChosen = () => tabs().map(({ ariaSelected }) => ariaSelected === 'true');
  await expect.poll(isChosen).toEqual([true, ...before.map(() => false)]);
  expect(kivo.app.pages.currentPage).toBe('quillo');
});

test('a guest has no menu, and on a phone no button for the search that guests lack', async () => {
  USER.account = { addressSubType: 'GUESTADDR' };
  main = await openFrame();
  expect([shown(), kivo.app.pages.currentPage]).toEqual(['', 'davavahome']);
  const { STATIC_LAYOUT } = METRICS;
  METRICS.STATIC_LAYOUT = false;
  main.header.setFunctions({});
  METRICS.STATIC_LAYOUT = STATIC_LAYOUT;
  expect(main.container.querySelector<HTMLElement>('.header-search')!.hidden).toBe(true);
  const leave = vi.spyOn(kivo, 'returnToPhone').mockReturnValue();
  Object.assign(build, { android: true });
  main.goBack();
  Object.assign(build, { android: false });
  expect(leave).toHaveBeenCalled();
});

test('in a client that is a phone only, the ways home lead to the calls', async () => {
  main = await openFrame();
  const phoneOnly = (on: boolean) => {
    Object.assign(build, { win10: on });
    Object.assign(kivo.app, { launchedWithoutServer: on });
    settings.to_flag = on;
  };
  phoneOnly(true);
  send({ name: 'showPage', pageName: 'notifications' });
  await moments();
  phoneOnly(false);
  expect(kivo.app.pages.currentPage).toBe('phonecallhistory');
});
