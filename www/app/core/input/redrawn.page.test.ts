import { expect, onTestFinished, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { ce, createDiv } from '../dom/elements.ts';
import { hearPresses } from './gestures.ts';

hearPresses();

type Parts = { row: HTMLElement; button: HTMLButtonElement; label: HTMLElement };

const relabel = ({ label }: Parts) => label.replaceWith(ce('span', '', 'Resume'));
const relabelAfter = (event: string) => (parts: Parts) => {
  parts.label.dispatchEvent(new Event(event));
  relabel(parts);
};

test.each<[string, (parts: Parts) => void, string[]]>([
  ['stays as it is', () => {}, ['SPAN']],
  ['gets another text', ({ label }) => (label.textContent = 'Resume'), ['SPAN']],
  ['gets another label', relabel, ['BUTTON']],
  ['is put in anew', ({ row, button }) => row.replaceChildren(button), ['SPAN']],
  ['gives way to another', ({ row }) => row.replaceChildren(ce('button', '', 'Hang up')), []],
  ['is a list’s scroll bar, which brings other rows', relabelAfter('scroll'), []],
  ['opens its context menu', relabelAfter('contextmenu'), []],
  [
    'is switched off',
    ({ button }) => {
      button.replaceChildren('Hold');
      button.disabled = true;
    },
    [],
  ],
])('a click when the pressed element %s', async (_, change, clicked) => {
  const row = createDiv(document.body);
  onTestFinished(() => row.remove());
  const button = ce('button', '', '', row);
  const label = ce('span', '', 'Hold', button);
  const heard: string[] = [];
  row.addEventListener('click', ({ target }) => heard.push((target as Element).tagName));
  row.addEventListener('mousedown', () => change({ row, button, label }));
  await userEvent.click(label);
  // Timers run in their order.
  await new Promise((resolve) => setTimeout(resolve));
  expect(heard).toEqual(clicked);
});
