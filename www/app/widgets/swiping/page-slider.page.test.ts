import '../../../styles/app.css';
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { middleOf, swipe } from '../../../../test/fingers.ts';
import { createDiv } from '../../core/dom/elements.ts';
import { kivo } from '../../core/kivo.ts';
import { startGestures } from '../../core/input/recogniser.ts';
import { PageSlider, type SliderPage } from './page-slider.ts';

const enableUserInput = vi.fn();
const notice = vi.fn();
const done = vi.fn();
let slider: PageSlider;
let pages: SliderPage[];

const shown = () => pages.flatMap(({ container }, index) => (container.hidden ? [] : [index]));
/** By a part of the window's width. */
async function drag(part: number, ...more: number[]): Promise<void> {
  const { x, y } = middleOf(slider.container);
  const points = [part / 2, part, ...more].map((way) => ({ x: x + way * kivo.v.w, y }));
  const ended = new Promise((resolve) =>
    slider.container.addEventListener('dragend', resolve, { once: true }),
  );
  await swipe({ x, y }, ...points);
  await ended;
  await expect.poll(shown).toHaveLength(1);
}

beforeAll(() => {
  startGestures(document.body);
  Object.assign(kivo.v, { w: innerWidth, h: innerHeight });
  kivo.app = { enableUserInput } as unknown as typeof kivo.app;
});
beforeEach(() => {
  document.body.replaceChildren();
  vi.clearAllMocks();
  slider = new PageSlider(createDiv(document.body));
  slider.container.style.cssText = 'position: relative; overflow: hidden; height: 300px';
  pages = ['a', 'b', 'c'].map((text) => ({ container: createDiv(slider.container, '', text) }));
  for (const { container } of pages) container.style.cssText = 'position: absolute; inset: 0';
  slider.transitionDuration = 20;
  slider.sendPageChangeNotification = () => notice(slider.lastIdx, slider.pageIdx);
  slider.setPages(3, 0, (index) => pages[index]!);
  slider.start();
});
afterEach(() => {
  expect(enableUserInput.mock.lastCall?.[0] ?? true).toBe(true);
  for (const index of shown()) expect(pages[index]!.container.getBoundingClientRect().left).toBeCloseTo(0);
});

test('a drag of more than a quarter of the window turns the page', async () => {
  await drag(-0.3);
  expect([shown(), notice.mock.calls]).toEqual([[1], [[0, 1]]]);
  await drag(0.2);
  expect([shown(), notice.mock.calls.length]).toEqual([[1], 1]);
});

test('no drag leads beyond the first and the last page, or where it is forbidden', async () => {
  await drag(0.4);
  expect(shown()).toEqual([0]);
  slider.setPagesProhibitingPagingRight([0]);
  await drag(-0.4);
  expect(shown()).toEqual([0]);
  slider.setPages(3, 2, (index) => pages[index]!);
  await drag(-0.4);
  expect(shown()).toEqual([2]);
});

test('a drag can be taken back', async () => {
  slider.setPages(3, 1, (index) => pages[index]!);
  await drag(-0.3, 0.3);
  expect(shown()).toEqual([0]);
  await drag(-0.3, 0.1, -0.3);
  expect(shown()).toEqual([1]);
});

test('pages come when called, one after the other', async () => {
  slider.setPage(0, done);
  slider.setPage(5, done);
  expect([done.mock.calls.length, notice.mock.calls.length]).toEqual([1, 0]);
  slider.setPage(2, done);
  slider.setPage(1, done, -100);
  await expect.poll(() => done).toHaveBeenCalledTimes(3);
  slider.step(false, done);
  slider.step(true, done);
  await expect.poll(() => done).toHaveBeenCalledTimes(5);
  expect([shown(), notice.mock.calls]).toEqual([
    [1],
    [
      [0, 2],
      [2, 1],
      [1, 0],
      [0, 1],
    ],
  ]);
});
