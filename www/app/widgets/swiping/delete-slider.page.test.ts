import '../../../styles/app.css';
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { en } from '../../../lang/en.ts';
import { on } from '../../core/bus.ts';
import { ce, createDiv } from '../../core/dom/elements.ts';
import { kivo } from '../../core/kivo.ts';
import { Locale } from '../../core/locale.ts';
import { Chooser } from '../dialogs/chooser.ts';
import { DeleteSlider } from './delete-slider.ts';

const enableUserInput = vi.fn();
const heard = vi.fn();
let chooser: Chooser<string>;
let slider: DeleteSlider<string>;

const marks = () => [...slider.element.querySelectorAll<HTMLElement>('.slide-delete-box')];
const rows = () => chooser.elements.filter((row) => row.offsetHeight > 0).map((row) => row.textContent);
const press = async (...indices: number[]) => {
  const boxes = marks();
  for (const index of indices) await userEvent.click(boxes[index]!);
};

beforeAll(() => {
  Object.assign(Locale, en);
  kivo.app = { enableUserInput } as unknown as typeof kivo.app;
  on('deleteDependentSubpage', ({ item }) => heard(item));
});
beforeEach(() => {
  vi.clearAllMocks();
  document.body.replaceChildren();
  const list = createDiv(document.body);
  list.style.cssText = 'display: flex; width: 400px';
  chooser = new Chooser(ce('ul', '', '', list), ['a', 'b', 'c', 'd', 'e', 'f']);
  chooser.fill('chooseritem');
  slider = new DeleteSlider(createDiv(list, 'slide-bar'));
  slider.setActive(true);
});

test('soft deletion hides rows, in any order and once each; a new start shows them again', async () => {
  slider.fill(chooser, 44, 1, true, undefined, true);
  await press(5, 1, 3);
  marks()[1]!.click();
  await expect.poll(rows).toEqual(['a', 'c', 'e']);
  expect([slider.deletedItems(), slider.deletedIndices()]).toEqual([
    ['f', 'b', 'd'],
    [1, 3, 5],
  ]);
  expect(heard.mock.calls.flat()).toEqual(['f', 'b', 'd']);
  slider.refill();
  await expect.poll(rows).toHaveLength(6);
  expect([slider.deletedItems(), chooser.list.length]).toEqual([[], 6]);
});

test('a row whose deletion is cancelled at once comes back', async () => {
  slider.fill(chooser, 44, 1, true, undefined, true);
  await press(1);
  slider.refill();
  await expect.poll(() => document.querySelector('.slide-transition')).toBeNull();
  expect([rows().length, slider.deletedItems()]).toEqual([6, []]);
});

test('for good, rows and marks go with their items', async () => {
  slider.fill(chooser, 44, 1, false, undefined, false, (item) => item !== 'a');
  expect(marks()).toHaveLength(5);
  await press(0);
  await expect.poll(() => chooser.list.join('')).toBe('acdef');
  expect([chooser.el.childElementCount, marks().length]).toEqual([5, 4]);
});

test.each([
  ['true', () => true, 1],
  ['false', () => false, 0],
  ['a promise that resolves', () => Promise.resolve(), 1],
  ['a promise that rejects', () => Promise.reject(new Error('No')), 0],
  [
    'an error',
    () => {
      throw new Error('oops');
    },
    0,
  ],
])('a row goes when its owner answers %s', async (_name, gate, count) => {
  slider.fill(chooser, 44, 1, true, gate, true);
  await press(0);
  expect(slider.deletedItems()).toHaveLength(count);
});

test('the marks are one stop of the Tab key, and the focus goes on to the next', async () => {
  slider.fill(chooser, 44, 1, true, undefined, true);
  slider.element.focus();
  await userEvent.keyboard('{ArrowDown}{Enter}');
  expect([slider.deletedItems(), document.activeElement]).toEqual([['b'], marks()[2]]);
});

test('the footer comes and goes, and nothing can be pressed on its way', async () => {
  const finished = vi.fn();
  const frame = createDiv(document.body);
  frame.style.cssText = 'position: relative; overflow: hidden; height: 100px; width: 300px';
  slider.setActive(false);
  slider.addFooter(frame, finished);
  const edit = { enable: vi.fn() };
  slider.setActive(true, edit);
  slider.setActive(true, edit);
  expect([edit.enable.mock.calls, enableUserInput.mock.calls]).toEqual([[[false]], [[false]]]);
  await expect.poll(() => enableUserInput).toHaveBeenLastCalledWith(true);
  for (const button of frame.querySelectorAll('button')) await userEvent.click(button);
  expect(finished.mock.calls.flat()).toEqual([false, true]);

  slider.setActive(false, edit);
  slider.setActive(true);
  slider.setActive(false);
  await expect.poll(() => slider.footer!.offsetHeight).toBe(0);
  expect([edit.enable.mock.lastCall, enableUserInput.mock.lastCall]).toEqual([[true], [true]]);
});
