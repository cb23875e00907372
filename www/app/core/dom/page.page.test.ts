import { afterEach, beforeEach, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { ViewUtils } from '../view/view-utils.ts';
import { highlightText } from '../text/search.ts';
import { copyText } from './page.ts';

beforeEach(() => {
  ViewUtils.mainDiv = ViewUtils.createDiv(document.body, 'main');
});
afterEach(() => document.body.replaceChildren());

test.each(['page', 'dialog'])('copies a text from a %s, and the focus stays', async (place) => {
  const dialog = document.body.appendChild(document.createElement('dialog'));
  if (place === 'dialog') dialog.showModal();
  const parent = place === 'dialog' ? dialog : ViewUtils.mainDiv!;
  const button = ViewUtils.ce('button', '', 'Copy', parent);
  button.addEventListener('click', () => copyText(`+49 30\n${place}`));
  await userEvent.click(button);
  expect(document.activeElement).toBe(button);

  const field = ViewUtils.ce('textarea', '', '', parent);
  field.focus();
  await userEvent.paste();
  expect(field.value).toBe(`+49 30\n${place}`);
});

test('highlights every second stretch of a text', () => {
  const element = ViewUtils.createDiv(document.body, '', 'earlier');
  highlightText(element, '<i>Anna</i>', [0, 3, 5, 11]);
  const stretches = Array.from(element.children, ({ className, textContent }) => [className, textContent]);
  expect(stretches).toEqual([
    ['', '<i>'],
    ['highlight', 'An'],
    ['', 'na</i>'],
  ]);
});
