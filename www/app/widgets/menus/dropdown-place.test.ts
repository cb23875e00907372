import { expect, test } from 'vitest';
import { placeList, UPWARD_ROW } from './dropdown-place.ts';

const window = { w: 1000, h: 800 };
const field = { left: 300, top: 400, bottom: 436 };
const edge = 4;

test('upward, the list begins 17 pixels and its rows above the field', () => {
  const h = 5 * UPWARD_ROW + 2 * edge;
  const { bottom } = placeList(field, { w: 200, h }, window, true);
  expect(window.h - bottom! - h).toBe(field.top - (5 * 29 + 17));
});

test.each([
  ['below', field, 200, { left: 300, top: 440 }],
  ['above, with more room there', { left: 300, top: 600, bottom: 636 }, 200, { left: 300, bottom: 209 }],
  ['below, with little room anywhere', { left: 300, top: 300, bottom: 336 }, 700, { left: 300, top: 340 }],
  ['within the window at the right', { ...field, left: 900 }, 200, { left: 796, top: 440 }],
  ['within the window at the left', { ...field, left: -20 }, 200, { left: 4, top: 440 }],
])('it opens %s', (_name, from, h, place) => {
  expect(placeList(from, { w: 200, h }, window, false)).toEqual(place);
});
