import { expect, onTestFinished, test } from 'vitest';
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
