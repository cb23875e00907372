import { expect, onTestFinished, test } from 'vitest';
import { middleOf, swipe } from '../../../../test/fingers.ts';
import { startGestures } from '../../core/input/recogniser.ts';
import type { View } from '../../core/view/view.ts';
import type { LineContainer } from '../../items/containers/line/line-container.ts';
import { RowList } from './row-list.ts';

test('what comes into a list during a press takes its place afterwards', async () => {
  const ending = new AbortController();
  onTestFinished(() => ending.abort());
  startGestures(document.body);
  const opened: string[] = [];
  const list = new RowList<string>({ signal: ending.signal } as View, document.body, {
    label: 'Letters',
    keyOf: (letter) => letter,
    makeRow(letter) {
      const createUI = (row: HTMLElement) =>
        Object.assign(row, { textContent: letter }).style.setProperty('height', '40px');
      return { createUI } as unknown as LineContainer;
    },
    onSelect: (letter) => opened.push(letter),
  });
  const letters = () => list.chooser.el.textContent;
  list.show(['a', 'b']);
  list.frame.addEventListener('pointerdown', () => list.show(['c', 'a', 'b']), { once: true });
  await swipe(middleOf(list.chooser.elements[1]!));
  await expect.poll(() => opened).toEqual(['b']);
  await expect.poll(letters).toBe('cab');
});
