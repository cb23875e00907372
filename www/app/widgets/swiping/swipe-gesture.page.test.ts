import '../../../styles/app.css';
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { middleOf, swipe, touch } from '../../../../test/fingers.ts';
import { Messenger } from '../../core/bus.ts';
import type { Deferred } from '../../core/deferred.ts';
import { createDiv } from '../../core/dom/elements.ts';
import { METRICS } from '../../core/view/metrics.ts';
import { startGestures } from '../../core/input/recogniser.ts';
import { SwipeGesture, type SwipeAction } from './swipe-gesture.ts';

const run = vi.fn<SwipeAction['fn']>();
let row: HTMLElement;
let gesture: SwipeGesture;

const action = (direction: SwipeAction['direction']): SwipeAction => ({
  direction,
  label: direction,
  defaultIcon: 'delete',
  activeIcon: 'check',
  fn: run,
});
const panel = () => row.querySelector<HTMLElement>('.swipe-container');
/** Where the row will come to rest. */
const offset = () => row.style.transform;

/** The browser hands touches on when it has the time. */
async function swipeFromMiddle(...ways: [dx: number, dy: number][]): Promise<void> {
  const ended = new Promise((resolve) => document.addEventListener('touchend', resolve, { once: true }));
  const { x, y } = middleOf(row);
  await swipe({ x, y }, ...ways.map(([dx, dy]) => ({ x: x + dx, y: y + dy })));
  await ended;
  // An action that fails brings the row back a moment later.
  await Promise.resolve();
}

beforeAll(() => {
  // Desktops have a menu at all times, and no swipes.
  METRICS.STATIC_LAYOUT = false;
  startGestures(document.body);
});
beforeEach(() => {
  run.mockReset();
  document.body.replaceChildren();
  row = createDiv(document.body, '', 'Row');
  row.style.cssText = 'position: relative; width: 400px; height: 65px; margin-left: 400px';
  gesture = new SwipeGesture(row);
  gesture.setupActions([action('left')]);
});

test('the action shows, changes once it is meant, and takes the place of the row', async () => {
  const { x, y } = middleOf(row);
  await touch('touchStart', { x, y });
  await touch('touchMove', { x: x - 40, y });
  await touch('touchMove', { x: x - 100, y });
  await expect.poll(() => panel()?.style.width).toBe('188px');
  expect(panel()!.className).toBe('swipe-container swipe-left');
  await touch('touchMove', { x: x - 120, y });
  await expect.poll(() => panel()!.className).toBe('swipe-container swipe-left passed');
  expect(panel()!.querySelector('.icon-check')).not.toBeNull();
  await touch('touchEnd');
  await expect.poll(() => run).toHaveBeenCalledOnce();
  expect(offset()).toBe('translate3d(-400px, 0px, 0px)');
});

test.each([
  ['stays covered when the left action is done', 'left', (done: Deferred) => done.resolve(), false],
  ['comes back when the user thought better of it', 'left', (done: Deferred) => done.reject(), true],
  ['comes back when the right action is done', 'right', (done: Deferred) => done.resolve(), true],
  [
    'comes back after an error',
    'left',
    () => {
      throw new Error('oops');
    },
    true,
  ],
] as const)('the row %s', async (_name, direction, fn, isBack) => {
  gesture.updateActions([action(direction)]);
  run.mockImplementation(fn);
  const way = direction === 'left' ? -1 : 1;
  await swipeFromMiddle([way * 50, 0], [way * 150, 0]);
  expect([run.mock.calls.length, offset() === '']).toEqual([1, isBack]);
  Messenger.sendBroadcastMessage({ name: 'showPageComplete' });
  expect(offset()).toBe('');
});

test.each([
  ['not far enough', -119, 0],
  ['without an action on that side', 150, 0],
  ['up or down first', -15, -70],
])('nothing happens when it goes %s', async (_name, dx, dy) => {
  await swipeFromMiddle([dx / 2, dy], [dx, dy]);
  expect([run.mock.calls.length, offset()]).toEqual([0, '']);
});

test('a list that is edited is not swiped', async () => {
  gesture.editMode = true;
  await swipeFromMiddle([-50, 0], [-150, 0]);
  expect([run.mock.calls.length, panel()]).toEqual([0, null]);
});
