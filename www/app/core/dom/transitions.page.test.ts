import { beforeEach, expect, test } from 'vitest';
import { createDiv } from './elements.ts';
import {
  easeIntoPlaceX,
  runTransition,
  runTransitionWithTimeout,
  setTranslate,
  setTranslateX,
} from './transitions.ts';

let panel: HTMLElement;

beforeEach(() => {
  panel = createDiv(document.body, '', 'panel');
});

test.each([
  [10.6, null, 'translate3d(11px, 0px, 0px)'],
  [undefined, -3, 'translate3d(0px, -3px, 0px)'],
  [0, null, 'translate3d(0px, 0px, 0px)'],
  [null, null, ''],
])('%s and %s: "%s"', (x, y, transform) => {
  setTranslate(panel, 5, 5);
  setTranslate(panel, x, y);
  expect(panel.style.transform).toBe(transform);
});

test('a panel slides in from where it was put a moment ago', async () => {
  setTranslateX(panel, 400);
  const moving = new Promise((done) => easeIntoPlaceX(panel, 0, done, 100));
  expect(panel.getAnimations()).toHaveLength(1);
  expect(await moving).toBe(panel);
  expect(panel.style.transition).toBe('');
});

test('no duration: in place at once', () => {
  let done;
  easeIntoPlaceX(panel, 7, (element) => (done = element), 0);
  expect(done).toBe(panel);
  expect(panel.style.transform).toBe('translate3d(7px, 0px, 0px)');
});

test('a transition ends once, and not with one of its content', () => {
  let ends = 0;
  const end = (target: Element) => target.dispatchEvent(new Event('transitionend', { bubbles: true }));
  runTransition(
    panel,
    () => {},
    () => ends++,
  );
  end(createDiv(panel));
  expect(ends).toBe(0);
  end(panel);
  end(panel);
  expect(ends).toBe(1);
});

test('with a time limit it also ends when nothing moves', async () => {
  await new Promise<void>((done) => runTransitionWithTimeout(panel, () => {}, done, 0));
});
