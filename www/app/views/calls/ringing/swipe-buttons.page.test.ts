import { expect, onTestFinished, test, vi } from 'vitest';
import { Locale } from '../../../core/locale.ts';
import { en } from '../../../../lang/en.ts';
import { swipeButtons } from './swipe-buttons.ts';

test('a tap answers nothing, but shows for a moment how far to go', () => {
  Object.assign(Locale, en);
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const answer = vi.fn();
  const area = document.createElement('div');
  swipeButtons(area, { answer, decline() {}, chatBack() {} });
  const button = area.querySelector('.go')!;
  const disc = button.querySelector('.cust-button-background')!;
  disc.setPointerCapture = () => {};

  for (const type of ['pointerdown', 'pointerup']) disc.dispatchEvent(new PointerEvent(type));
  expect(button.matches('.swiping')).toBe(true);
  vi.runAllTimers();
  expect(button.matches('.swiping')).toBe(false);
  expect(answer).not.toHaveBeenCalled();
});
