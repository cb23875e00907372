import type { Message } from '../../../core/bus.ts';
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { kivo } from '../../../core/kivo.ts';
import { heard, moments, openFrame, prepareFrame, push, send } from '../frame.fixture.ts';
import type { MainView } from '../main-view.ts';

let main: MainView;

const atOnce = { options: { transition: false } };
const titles = () => main.pageStack.map(({ msg }) => (msg as { title?: string }).title);
const arrived = () => vi.waitFor(() => expect(kivo.app.userInputEnabled).toBe(true));

beforeAll(prepareFrame);
beforeEach(async () => {
  main = await openFrame();
});
afterEach(async () => {
  await arrived();
  main.unload();
});

test.each([
  ['with a slide', {}],
  ['without one', atOnce],
])('a page hears of its life in one order, %s', async (_name, options) => {
  push('a', options);
  await arrived();
  push('b', options);
  await arrived();
  kivo.app.onBack();
  await arrived();
  const lifeOfB = ['b:load', 'b:add', 'showSubPageComplete', 'b:remove', 'b:unload'];
  expect(heard).toEqual(['a:load', 'a:add', 'showSubPageComplete', ...lifeOfB, 'a:topOfPageStack']);
});

test('a sub-page requested right after a main page lies above it', async () => {
  push('before', atOnce);
  send({ name: 'showPage', pageName: 'contacts' });
  push('behind', atOnce);
  await moments();
  expect([kivo.app.pages.currentPage, titles()]).toEqual(['contacts', ['behind']]);
  expect(heard.at(-1)).toBe('showPageComplete');
});

test('a page that is there already comes to the top, and is not made again', async () => {
  const person = (id: number) => ({
    view: 'contactedit',
    msg: { title: `p${id}`, contact: { id } },
    ...atOnce,
  });
  Object.assign(globalThis, { viewcontactedit: Reflect.get(globalThis, 'viewprobe') });
  push('', person(1));
  push('', person(2));
  heard.length = 0;
  push('', person(2));
  expect([titles(), heard]).toEqual([['p1', 'p2'], []]);
  push('', person(1));
  await arrived();
  expect([titles(), heard]).toEqual([['p2', 'p1'], ['showSubPageComplete']]);
  const [below, top] = main.pageStack.map(({ page }) => getComputedStyle(page).visibility);
  expect([below, top]).toEqual(['hidden', 'visible']);
});

test('a second page of the statuses takes the place of the first', () => {
  push('one', { view: 'statuses', ...atOnce });
  push('two', { view: 'statuses', ...atOnce });
  expect(titles()).toEqual(['two']);
});

test.each([
  ['no page of that name', { view: 'nowhere' }],
  ['a page that fails', { msg: { fails: true } }],
])('%s leaves nothing behind, and later ones come', async (_name, request) => {
  push('', request);
  expect([heard.splice(0), main.pageDiv.querySelectorAll('.subpage').length]).toEqual([
    ['showSubPageComplete'],
    0,
  ]);
  push('next', atOnce);
  expect(titles()).toEqual(['next']);
});

test.each(['nowhere', 'constructor', ''])('“%s” shows nothing', async (pageName) => {
  send({ name: 'showPage', pageName } as Message);
  send({ name: 'showSubPage' } as Message);
  await moments();
  expect([kivo.app.pages.currentPage, titles(), localStorage.getItem('currentPage')]).toEqual([
    'notifications',
    [],
    'notifications',
  ]);
});

test('a page that is removed while it slides in releases the input', async () => {
  push('a');
  expect(kivo.app.userInputEnabled).toBe(false);
  send({ name: 'clearPageStack' });
  await arrived();
  expect(heard.filter((line) => line.startsWith('a:'))).toEqual(['a:load', 'a:add', 'a:remove', 'a:unload']);
});

test('a ringing call stays when all others go', () => {
  push('call', { view: 'inboundCall', ...atOnce });
  push('a', atOnce);
  send({ name: 'clearPageStack' });
  expect(titles()).toEqual(['call']);
});

test('pages with a pending removal are removed once', async () => {
  vi.useFakeTimers();
  for (const title of ['a', 'b']) push(title, atOnce);
  main.removePageByType({ view: 'probe' });
  main.removePageByType({ view: 'probe' });
  push('c', atOnce);
  heard.length = 0;
  vi.advanceTimersByTime(1000);
  vi.useRealTimers();
  expect([titles(), heard]).toEqual([['c'], ['a:remove', 'a:unload', 'b:remove', 'b:unload']]);
});

test.each([
  ['the arrow', () => userEvent.click(document.querySelector('.subpage .header-back')!)],
  ['the Escape key', () => userEvent.keyboard('{Escape}')],
])('%s leads back, and the focus returns', async (_name, leave) => {
  const row = main.mainDiv.appendChild(document.createElement('button'));
  row.focus();
  push('a');
  await arrived();
  expect(document.activeElement?.textContent).toBe('a');
  await leave();
  await arrived();
  expect([titles(), document.activeElement]).toEqual([[], row]);
});

test('the way back leads out of an open menu first', async () => {
  push('a', atOnce);
  main.activePage()!.subView.header!.sendMessage({
    name: 'setContextMenuFunctions',
    moreFns: [{ label: 'Delete', fn() {} }],
  });
  await userEvent.click(document.querySelector('.subpage .header-more')!);
  kivo.app.onBack();
  expect([document.querySelector('.custom-context-menu'), titles()]).toEqual([null, ['a']]);
});

test('beside the home page, the last step back empties the place', async () => {
  main.unload();
  main = await openFrame(1000);
  push('a');
  push('b', atOnce);
  kivo.app.onBack();
  await arrived();
  expect(heard).not.toContain('clearPageStack');
  kivo.app.onBack();
  expect([heard.slice(-3), titles()]).toEqual([['clearPageStack', 'a:remove', 'a:unload'], []]);
});
