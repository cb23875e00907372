import { expect, test } from 'vitest';
import { EmojiPicker } from './picker.ts';

test('the favourites move only when the picker opens again, or with a press on their clock', async () => {
  const favourites = ['1F600', '1F603'].map((emojiString) => ({ timesClicked: 1, emojiString }));
  localStorage.setItem('wzComponentChatFrequentlyUsedEmojis', JSON.stringify(favourites));
  const picker = document.body.appendChild(new EmojiPicker());
  const shown = () => [...picker.querySelectorAll<HTMLButtonElement>('[data-category=recent] button')];
  const values = () => shown().map(({ value }) => value);
  await picker.open(false);

  shown()[1]!.click();
  await picker.updateComplete;
  expect(values()).toEqual(['1F600', '1F603']);

  await picker.open(false);
  expect(values()).toEqual(['1F603', '1F600']);

  shown()[1]!.click();
  shown()[1]!.click();
  picker.querySelector<HTMLElement>('.emoji-bar button')!.click();
  await picker.updateComplete;
  expect(values()).toEqual(['1F600', '1F603']);
});
