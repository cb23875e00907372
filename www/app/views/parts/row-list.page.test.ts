import { expect, onTestFinished, test, vi } from 'vitest';
import { middleOf, swipe } from '../../../../test/fingers.ts';
import { Deferred } from '../../core/deferred.ts';
import { startGestures } from '../../core/input/recogniser.ts';
import type { View } from '../../core/view/view.ts';
import type { LineContainer } from '../../items/containers/line/line-container.ts';
import { RowList } from './row-list.ts';

function makeList(onSelect?: (letter: string) => void): RowList<string> {
  const ending = new AbortController();
  onTestFinished(() => ending.abort());
  return new RowList<string>({ signal: ending.signal } as View, document.body, {
    label: 'Letters',
    hasNews: true,
    keyOf: (letter) => letter,
    makeRow(letter) {
      const createUI = (row: HTMLElement) =>
        Object.assign(row, { textContent: letter }).style.setProperty('height', '40px');
      return { createUI } as unknown as LineContainer;
    },
    ...(onSelect && { onSelect }),
  });
}

test('items that arrive during a press are drawn after it', async () => {
  startGestures(document.body);
  const opened: string[] = [];
  const list = makeList((letter) => opened.push(letter));
  const letters = () => list.chooser.el.textContent;
  list.show(['a', 'b']);
  list.frame.addEventListener('pointerdown', () => list.show(['c', 'a', 'b']), { once: true });
  await swipe(middleOf(list.chooser.elements[1]!));
  await expect.poll(() => opened).toEqual(['b']);
  await expect.poll(letters).toBe('cab');
});

test('what arrives while the mouse is on its way to a row is drawn a moment later', async () => {
  const list = makeList();
  const letters = () => list.chooser.el.textContent;
  const move = () =>
    list.chooser.el.dispatchEvent(new PointerEvent('pointermove', { pointerType: 'mouse', bubbles: true }));
  list.show(['a', 'b']);
  move();
  list.show(['c', 'a', 'b']);
  expect(letters()).toBe('ab');
  await expect.poll(letters).toBe('cab');

  move();
  list.show(['c', 'b']);
  expect(letters()).toBe('cb');
});

test.each([
  ['the row that lay there', 340, 'b'],
  ['the one that is there, once that can be seen', 360, 'a'],
])('a press just after rows have moved opens %s', async (_, ms, meant) => {
  const opened: string[] = [];
  const list = makeList((letter) => opened.push(letter));
  let time = performance.now();
  vi.spyOn(performance, 'now').mockImplementation(() => time);
  onTestFinished(() => void vi.restoreAllMocks());
  for (const letters of ['ab', 'cab']) {
    time += 1000;
    list.show([...letters]);
    await new Promise(requestAnimationFrame);
  }
  const row = list.chooser.elements[1]!;
  const { x, y } = middleOf(row);
  for (const name of ['pointerdown', 'pointerup', 'click']) {
    const event = new PointerEvent(name, { clientX: x, clientY: y, detail: 1, bubbles: true });
    row.dispatchEvent(Object.defineProperty(event, 'timeStamp', { value: time + ms }));
  }
  expect(opened).toEqual([meant]);
});

test('a row that moves up keeps the focus', () => {
  const list = makeList();
  list.show(['a', 'b', 'c']);
  const row = list.chooser.elements[2]!;
  row.focus();
  list.show(['c', 'a', 'b']);
  expect(document.activeElement).toBe(row);
});

test('an empty list only says so when the last answer has come', async () => {
  const list = makeList();
  const answers = [new Deferred(), new Deferred()] as const;
  for (const { promise } of answers) list.awaitAnswer(promise);
  list.show([], { icon: 'history', title: 'No calls' });
  const shown = () => [list.frame.innerText.trim(), list.frame.querySelectorAll('.spinner').length];
  answers[0].resolve();
  await answers[0].promise;
  expect(shown()).toEqual(['', 1]);
  answers[1].reject(new Error('down'));
  await expect.poll(shown).toEqual(['No calls', 0]);
});
