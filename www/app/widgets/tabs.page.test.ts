import { beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import type { View } from '../core/view/view.ts';
import { TabbedHeader, TabbedPage } from './tabs.ts';

const heard = vi.fn();
const heardAll = () => heard.mock.calls.splice(0);

beforeEach(() => {
  document.body.replaceChildren();
  heard.mockClear();
});

test('tabs are equally wide, and tell which was left and which is chosen', async () => {
  const header = new TabbedHeader(document.body, (index, before) => heard(index, before));
  header.addTab('All', null, undefined, 'all', 'all-icon');
  header.addTab('Missed', null, (index) => heard('missed', index), 'missed', 'missed-icon');
  header.addTab(document.createElement('b'));
  header.show(0);
  const [all, missed] = header.chooser.elements as [HTMLElement, HTMLElement];
  expect(missed.style.width).toMatch(/^33\.33/);
  await userEvent.click(missed);
  await userEvent.click(missed);
  expect(heardAll()).toEqual([
    [0, -1],
    [1, 0],
    ['missed', 1],
  ]);
  expect([all.className, missed.className]).toEqual([
    expect.stringMatching(/ all-icon$/),
    expect.stringMatching(/ selected missed$/),
  ]);
  header.show(1);
  expect(heardAll()[0]).toEqual([1, 1]);
});

test('a badge shows while there is something to count', () => {
  const header = new TabbedHeader(document.body);
  header.addTab('Missed');
  header.show();
  const { badge } = header.tabs[0]!;
  header.updateBadgeCount(0, 3);
  expect([badge.textContent, badge.hidden]).toEqual(['3', false]);
  header.updateBadgeCount(0, 2004);
  expect(badge.textContent).toBe('99');
  header.updateBadgeCount(0, 0);
  expect(badge.hidden).toBe(true);
});

test('a page shows one area at a time, and its views hear of it', async () => {
  const page = new TabbedPage(document.body, (index, before) => heard('change', index, before));
  const sendMessage = ({ show, viewName }: { show: boolean; viewName: string }) => heard(viewName, show);
  const parent = { loadSubView: () => ({ sendMessage }) } as unknown as View;
  const first = page.addTab('First', (show) => heard('first', show));
  page.addSubView(parent, 'Calls', 'chat', {});
  page.tabs.show(0);
  expect([heardAll(), first.hidden]).toEqual([
    [
      ['change', 0, -1],
      ['first', true],
    ],
    false,
  ]);
  page.tabs.chooser.elements[0]!.focus();
  await userEvent.keyboard('{ArrowRight}{Enter}');
  expect(heardAll()).toEqual([
    ['change', 1, 0],
    ['first', false],
    ['chat', true],
  ]);
  expect([first.hidden, document.activeElement]).toEqual([true, page.tabs.chooser.elements[1]]);
});
