import { expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { ce, createDiv } from '../../../core/dom/elements.ts';
import { focusCoveringPage } from './focus.ts';

test('a picture that fills a covered page leaves the first press to the page in front', async () => {
  const [covered, front] = [createDiv(document.body), createDiv(document.body)];
  const picture = ce('dialog', '', 'Picture', covered);
  const onPress = vi.fn();
  const button = ce('button', '', 'End Call', front);
  button.addEventListener('click', onPress);
  picture.showModal();
  covered.inert = true;
  focusCoveringPage(front);
  await userEvent.click(button, { timeout: 5000 });
  expect(onPress).toHaveBeenCalledOnce();
});
