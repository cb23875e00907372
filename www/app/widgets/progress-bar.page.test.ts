import '../../styles/app.css';
import { beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { middleOf, touch } from '../../../test/fingers.ts';
import { createDiv } from '../core/dom/elements.ts';
import { ProgressBar } from './progress-bar.ts';

const seek = vi.fn();
let place: HTMLElement;

beforeEach(() => {
  document.body.replaceChildren();
  place = createDiv(document.body);
  place.style.width = '400px';
  seek.mockClear();
});

test('it is never more than full', () => {
  const bar = new ProgressBar(place);
  bar.set(1.5);
  expect([bar.playprogress.style.width, bar.bar.ariaValueNow]).toEqual(['100%', '100']);
});

test('while the dot is dragged, the drag alone moves it, and its end is reported', async () => {
  const bar = new ProgressBar(place, '', seek);
  bar.set(0.5);
  const { x, y } = middleOf(bar.bar);
  await touch('touchStart', { x, y });
  for (const way of [30, 60, 100]) await touch('touchMove', { x: x + way, y });
  await expect.poll(() => bar.playprogress.offsetWidth).toBe(300);
  bar.set(0.1);
  expect([bar.playprogress.offsetWidth, seek.mock.calls.length]).toEqual([300, 0]);
  await touch('touchEnd');
  await expect.poll(() => seek).toHaveBeenCalledOnce();
  expect(seek.mock.calls[0]![0]).toBeCloseTo(0.75);
  bar.set(0.8);
  expect(bar.playprogress.offsetWidth).toBe(320);
});

test('a drag that ends where it began leaves the bar free', async () => {
  const bar = new ProgressBar(place, '', seek);
  bar.set(0.5);
  const { x, y } = middleOf(bar.bar);
  await touch('touchStart', { x, y });
  for (const way of [30, 60, 0]) await touch('touchMove', { x: x + way, y });
  await touch('touchEnd');
  await vi.waitFor(() => {
    bar.set(0.1);
    expect(bar.playprogress.offsetWidth).toBe(40);
  });
});

test('the arrow keys move it, unless its dot is hidden', async () => {
  const bar = new ProgressBar(place, '', seek);
  bar.set(0.5);
  await userEvent.keyboard('{Tab}{ArrowRight}');
  expect(seek.mock.calls.flat()).toEqual([expect.closeTo(0.51)]);
  bar.hideSlider();
  await userEvent.keyboard('{ArrowRight}');
  expect(seek).toHaveBeenCalledOnce();
});
