import { expect, test } from 'vitest';
import {
  addClass,
  ce,
  clientRect,
  createDiv,
  getElementLogName,
  hasClass,
  removeClass,
  setClass,
  toggleClasses,
  toggleClassesMulti,
} from './elements.ts';

test.each([
  ['added twice', 'a', (e: Element) => [addClass(e, 'b'), addClass(e, 'b')], 'a b'],
  ['several, or none', '', (e: Element) => [addClass(e, ' x  y '), addClass(e, '')], 'x y'],
  ['removed wherever it stands', 'a b a', (e: Element) => removeClass(e, 'a'), 'b'],
  ['set by an absent flag', 'a b', (e: Element) => setClass(e, 'a', undefined), 'b'],
  ['one of two', 'off', (e: Element) => toggleClasses(e, 1, 'on', 'off'), 'on'],
  ['one of many', 'narrow x', (e: Element) => toggleClassesMulti(e, 1, ['narrow', 'wide']), 'x wide'],
])('a class is %s', (_name, before, change, after) => {
  const element = ce('div', before);
  change(element);
  expect(element.className).toBe(after);
});

test('an absent element has no class and takes none', () => {
  addClass(null, 'a');
  expect(hasClass(null, 'a')).toBe(false);
  expect(hasClass(ce('i', 'ab'), 'a')).toBe(false);
});

test('a place in the window includes the scrolling around the element, but not its own', () => {
  const outer = createDiv(document.body);
  outer.style.cssText =
    'position: absolute; left: 30px; top: 40px; width: 100px; height: 100px; overflow: auto';
  const inner = createDiv(outer);
  inner.style.cssText = 'margin-top: 50px; height: 400px; width: 80px; overflow: auto';
  createDiv(inner).style.height = '900px';
  outer.scrollTop = 20;
  inner.scrollTop = 100;
  expect(clientRect(inner)).toEqual({ left: 30, top: 70, width: 80, height: 400 });
  outer.remove();
});

test('log lines show the tag alone', () => {
  const link = ce('a', 'big', 'secret');
  expect(getElementLogName(link)).toBe('<a href="#" class="big">...</a>');
});
