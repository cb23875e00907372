import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { build } from '../build.ts';
import { createDiv } from '../dom/elements.ts';
import { Swiper } from './swiper.ts';

let panel: HTMLElement;
let heard: unknown[][];

beforeEach(() => {
  panel = createDiv(document.body);
  heard = [];
});
afterEach(() => {
  build.browser = true;
});

function swiper(): Swiper {
  const note = (name: string) => (_event: Event, _touch: unknown, x: number, y: number) =>
    heard.push([name, x, y]);
  return new Swiper(panel, note('start'), note('end'), note('move'), note('leave'), note('cancel'));
}

function finger(identifier: number, type: string, x: number, y = 0): void {
  const touch = new Touch({ identifier, target: panel, clientX: x, pageX: x, pageY: y });
  panel.dispatchEvent(new TouchEvent(type, { touches: [touch], changedTouches: [touch], cancelable: true }));
}

test('a swipe begins beyond its threshold, and only its finger counts', () => {
  build.browser = false;
  swiper().setMoveThreshold(10);
  finger(1, 'touchstart', 100);
  finger(2, 'touchstart', 0);
  finger(2, 'touchmove', 500);
  finger(1, 'touchmove', 110);
  finger(1, 'touchmove', 89, 3);
  finger(1, 'touchmove', 99);
  finger(2, 'touchend', 0);
  finger(1, 'touchend', 300);
  finger(1, 'touchmove', 300);
  expect(heard).toEqual([
    ['start', 0, 0],
    ['move', -11, 3],
    ['move', -1, 0],
    ['end', -1, 0],
  ]);
});

test('in the browser the mouse is the finger, and stays on the element while it crosses its content', () => {
  const content = createDiv(panel);
  swiper();
  const mouse = (type: string, clientX: number, relatedTarget: Element | null = null) =>
    panel.dispatchEvent(new MouseEvent(type, { clientX, relatedTarget }));
  mouse('mousemove', 5);
  mouse('mousedown', 10);
  mouse('mousemove', 15);
  mouse('mouseout', 16, content);
  mouse('mousemove', 20);
  mouse('mouseout', 99, document.body);
  expect(heard).toEqual([
    ['start', 0, 0],
    ['move', 5, 0],
    ['move', 10, 0],
    ['leave', 10, 0],
  ]);
});

test('a finger that rests can click', () => {
  build.browser = false;
  const resting = swiper();
  const clicks: number[] = [];
  panel.addEventListener('click', ({ clientX, detail }) => clicks.push(clientX, detail));
  expect(resting.sendClickIfUnmoved()).toBe(false);
  finger(1, 'touchstart', 40);
  expect(resting.sendClickIfUnmoved()).toBe(true);
  finger(1, 'touchmove', 41);
  expect(resting.sendClickIfUnmoved()).toBe(false);
  expect(clicks).toEqual([40, 1]);
});

test('a failing callback is logged, and the swipe goes on', () => {
  const log = vi.spyOn(console, 'log').mockReturnValue();
  const error = new Error('oops');
  const failing = new Swiper(panel, () => {
    throw error;
  });
  panel.dispatchEvent(new MouseEvent('mousedown'));
  expect(log).toHaveBeenCalledWith('Exception in startCallback ', error);
  expect(failing.touchDown).toBe(true);
});
