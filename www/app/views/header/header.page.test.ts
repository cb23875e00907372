import { beforeAll, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { kivo } from '../../core/kivo.ts';
import { METRICS } from '../../core/view/metrics.ts';
import { moments, openFrame, prepareFrame, push, send } from '../main/frame.fixture.ts';
import type { MainView } from '../main/main-view.ts';
import type { SettingsInit } from '../settings/view.ts';
import type { Functions, Header } from './header.ts';

let main: MainView;

beforeAll(prepareFrame);

const atOnce = { options: { transition: false } };
const headerOf = (index: number) => main.pageStack[index]!.subView.header as Header;
const visible = (header: Header, selector: string) =>
  [...header.container.querySelectorAll<HTMLElement>(selector)].filter((element) => element.offsetParent)
    .length;

async function open(
  width: number,
  pageName: 'notifications' | 'contacts' | 'settings' = 'notifications',
): Promise<void> {
  main?.unload();
  main = await openFrame(width);
  if (pageName !== 'notifications') send({ name: 'showPage', pageName });
  await moments(2);
}

test.each<[string, number, 'contacts' | 'notifications', number[]]>([
  ['in one column', 800, 'contacts', [1, 1]],
  ['beside the home page', 1000, 'notifications', [1, 1]],
  ['beside another page', 1000, 'contacts', [0, 1]],
])('the way back %s', async (_name, width, pageName, expected) => {
  await open(width, pageName);
  push('a', atOnce);
  push('b', atOnce);
  await moments();
  const arrows = main.pageStack.map(({ subView }) =>
    Number(!(subView.header as Header).controls.back.hidden),
  );
  expect([...arrows, main.header.controls.back.hidden]).toEqual([...expected, true]);
});

test('functions are icons where there is room, else they come first in the menu', async () => {
  await open(800);
  push('A title', atOnce);
  const header = headerOf(0);
  const run = vi.fn();
  const functions: Functions = {
    headerFns: [{ label: 'Call', icon: 'call', fn: run }],
    moreFns: [
      { label: 'Delete', fn: run },
      { label: 'Locked', disabled: true, fn: run },
    ],
  };
  header.sendMessage({ name: 'setContextMenuFunctions', ...functions });
  expect([visible(header, '.header-btn'), visible(header, '.header-more')]).toEqual([2, 1]);

  header.container.style.width = '150px';
  send({ name: 'resize' });
  expect(visible(header, '.header-btn')).toBe(1);
  await userEvent.click(header.controls.more);
  const rows = [...document.querySelectorAll<HTMLElement>('.custom-context-item')];
  expect(rows.map(({ textContent }) => textContent)).toEqual(['Call', 'Delete', 'Locked']);
  await userEvent.click(rows[2]!, { force: true });
  expect(run).not.toHaveBeenCalled();
  await userEvent.click(rows[0]!);
  expect([run.mock.calls.length, document.querySelector('.custom-context-item')]).toEqual([1, null]);

  header.sendMessage({ name: 'setContextMenuFunctions' });
  expect(visible(header, '.header-btn')).toBe(0);
});

test('a page without a header of its own has that of the page below, with the way back', async () => {
  Object.assign(globalThis, { viewbare: (view: { title: string }) => (view.title = 'Bare') });
  await open(800, 'contacts');
  const title = () => main.header.titleElem.textContent;
  send({ name: 'showSubPage', view: 'bare' as 'statuses', msg: {}, ...atOnce });
  await moments();
  expect([title(), main.header.controls.back.hidden]).toEqual(['Bare', false]);
  await userEvent.click(main.header.controls.back);
  await expect.poll(() => kivo.app.userInputEnabled).toBe(true);
  await moments();
  expect([title(), main.header.controls.back.hidden]).toEqual(['Contacts', true]);
});

test('a page that happens to be titled "Home" or "Settings" looks like any other page', async () => {
  await open(800);
  const { STATIC_LAYOUT } = METRICS;
  const looks = ['Home', 'Inbox', 'Settings', 'A group'].flatMap((name) =>
    [true, false].map((isDesktop) => {
      METRICS.STATIC_LAYOUT = isDesktop;
      push('', atOnce);
      const header = headerOf(main.pageStack.length - 1);
      header.sendMessage({ name: 'setTitle', title: name });
      const { userBlockWrapper, desktopTitleCloseIcon } = header.controls;
      const title = header.titleElem.hidden ? '' : header.titleElem.textContent;
      return [title === name, userBlockWrapper.hidden, desktopTitleCloseIcon.hidden];
    }),
  );
  METRICS.STATIC_LAYOUT = STATIC_LAYOUT;
  expect(looks).toEqual(looks.map(() => [true, true, true]));
});

test.each<[string, string[]]>([
  ['aboutSettings', ['aboutSettings']],
  ['About', ['aboutSettings']],
  ['Something else', []],
])('hosts open the settings at "%s"', async (openSetting, opened) => {
  await open(800);
  const initMsg = { openSetting } as SettingsInit;
  send({ name: 'showPage', pageName: 'settings', initMsg });
  await expect.poll(() => document.querySelectorAll('.settings-page > *').length).toBeGreaterThan(0);
  await moments(2);
  expect(main.pageStack.map(({ subView }) => subView.name)).toEqual(opened);
});

test('closing the settings leads to the page from which they were opened', async () => {
  await open(800, 'contacts');
  send({ name: 'showPage', pageName: 'settings' });
  await moments(2);
  await userEvent.click(main.header.controls.desktopTitleCloseIcon);
  await expect.poll(() => kivo.app.pages.currentPage).toBe('contacts');
});
