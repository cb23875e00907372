import '../../../styles/app.css';
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { en } from '../../../lang/en.ts';
import { on } from '../../core/bus.ts';
import { createDiv } from '../../core/dom/elements.ts';
import { Locale } from '../../core/locale.ts';
import { BottomMenu } from './bottom-menu.ts';
import type { DrawerEntry } from './entries.ts';

let menu: BottomMenu;
let asked: string[];

const entry = (
  text: string,
  pageName: 'notifications' | 'contacts' | 'quillo' | 'conference' | 'central',
  more: Partial<DrawerEntry> = {},
): DrawerEntry => ({
  text,
  msg: { name: 'showPage', pageName },
  ...more,
});
const home = entry('Home', 'notifications', { badgeName: 'home' });
const contacts = entry('Contacts', 'contacts');
const messages = entry('Messages', 'quillo', { badgeName: 'chat' });

/** Each entry with its badge, the marked one in brackets. */
const shown = () =>
  Array.from(menu.list.querySelectorAll('li'), (row) => {
    const badge = row.querySelector<HTMLElement>('.nav-badge')!;
    const text = `${row.innerText.trim().split(/\s+/)[0]}${badge.hidden ? '' : `:${badge.textContent || '.'}`}`;
    return row.ariaCurrent === 'page' ? `[${text}]` : text;
  }).join(' ');

beforeAll(() => {
  Object.assign(Locale, en);
  on('showPage', ({ pageName }) => asked.push(pageName));
});
beforeEach(() => {
  document.body.replaceChildren();
  asked = [];
  menu = new BottomMenu(createDiv(document.body), 'bottom-menu');
  menu.setOptions({ options: [home, contacts] });
  menu.setPageSelected('contacts');
});

test('an entry that comes late has its count, and the mark stays with its page', () => {
  menu.setBadge({ badgeName: 'chat', count: 3 });
  expect(shown()).toBe('Home [Contacts]');
  menu.setOptions({ options: [home, messages, contacts] });
  expect(shown()).toBe('Home Messages:3 [Contacts]');
});

test.each([
  [150, 'Home:99'],
  [1, 'Home:1'],
  [-1, 'Home:.'],
  [0, 'Home'],
  [undefined, 'Home'],
])('a count of %s', (count, expected) => {
  menu.setBadge({ badgeName: 'home', count: 7 });
  menu.setBadge({ badgeName: 'home', count });
  expect(shown().split(' ')[0]).toBe(expected);
});

test('screen readers hear of a growing count unless its page is open', () => {
  const told = () => document.querySelector('[role=status]')!.textContent;
  menu.setOptions({ options: [home, messages, contacts] });
  const heard = [3, 4, 4, 2].map((count) => {
    menu.setBadge({ badgeName: 'home', count: count + 5 });
    menu.setBadge({ badgeName: 'chat', count });
    return told();
  });
  expect(heard).toEqual(['Messages 3', 'Messages 4', 'Messages 4', '']);
});

test('entries ask for their pages, by finger and by keyboard; disabled ones don’t', async () => {
  const callback = vi.fn();
  const options = [
    home,
    entry('Meetings', 'conference', { disabled: true }),
    entry('Do', 'central', { callback }),
    contacts,
  ];
  menu.setOptions({ options });
  for (const row of menu.list.querySelectorAll('li')) await userEvent.click(row, { force: true });
  await userEvent.keyboard('{Home}{Enter}');
  await expect.poll(() => asked).toEqual(['notifications', 'contacts', 'notifications']);
  expect(callback).toHaveBeenCalledWith(2, options[2]);
});

test('a redraw leaves the rows as they are', () => {
  const rows = [...menu.list.children];
  menu.setOptions({ options: [{ ...home }, { ...contacts }] });
  menu.setBadge({ badgeName: 'home', count: 2 });
  expect([...menu.list.children]).toEqual(rows);
  expect(rows.every((row, index) => row === menu.list.children[index])).toBe(true);
});
