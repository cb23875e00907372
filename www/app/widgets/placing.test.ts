import { expect, test } from 'vitest';
import {
  anchorFor,
  chooseDirection,
  contextMenuMaxWidth,
  limitHeight,
  placeContextMenu,
  placePopup,
  placeSubmenu,
  placeTooltip,
} from './placing.ts';

const window = { w: 1000, h: 800 };
const popup = { w: 300, h: 200 };

test.each([
  ['down, in the middle', 'down', { x: 500, y: 100 }, { top: 100, left: 350 }, { top: 100, left: 500 }],
  ['down, at the left edge', 'down', { x: 20, y: 100 }, { top: 100, left: 4 }, { top: 100, left: 20 }],
  ['down, in the corner', 'down', { x: 5, y: 1 }, { top: 4, left: 4 }, { top: 4, left: 16 }],
  ['down, at the right edge', 'down', { x: 995, y: 700 }, { top: 596, left: 696 }, { top: 596, left: 984 }],
  ['up ends at the anchor', 'up', { x: 500, y: 700 }, { bottom: 100, left: 350 }, { bottom: 100, left: 500 }],
  ['up, too high', 'up', { x: 500.4, y: 90 }, { bottom: 596, left: 350 }, { bottom: 596, left: 500 }],
] as const)('a pop-up %s', (_name, direction, point, panel, chevron) => {
  expect(placePopup(point, popup, direction, window)).toEqual({ panel, chevron });
});

test('a pop-up that is larger than the window keeps its far edge in it', () => {
  expect(placePopup({ x: 100, y: 100 }, popup, 'down', { w: 200, h: 150 }).panel).toEqual({
    top: -54,
    left: -104,
  });
});

test.each([
  [576, 'down'],
  [577, 'up'],
  [{ up: 700, down: 100 }, 'up'],
  [{ down: 700 }, 'down'],
  [undefined, 'down'],
])('anchored at %j, a pop-up 200 high opens %s', (y, direction) => {
  expect(chooseDirection(y, 200, window)).toBe(direction);
});

test.each([
  [{ up: 90, down: 110 }, 792, 792],
  [{ up: 90, down: 110 }, 793, 686],
  [{ up: 600, down: 620 }, 2000, 596],
])('anchored at %j, a panel %i high gets %i', (y, height, limited) => {
  expect(limitHeight(y, height, window)).toBe(limited);
});

test('an anchor may have a value for each direction; none counts as 100', () => {
  expect([anchorFor({ up: 7, down: 9 }, 'down'), anchorFor({ up: 7 }, 'down'), anchorFor(0, 'up')]).toEqual([
    9, 100, 100,
  ]);
});

test.each([
  ['down', { x: 500, y: 100 }, { top: 120, left: 435 }, { top: 120, left: 500 }],
  ['down', { x: 990, y: 100 }, { top: 120, left: 866 }, { top: 120, left: 984 }],
  ['up', { x: 500, y: 770 }, { bottom: 50, left: 435 }, { bottom: 50, left: 500 }],
  ['right', { x: 60, y: 100 }, { left: 80, top: 88 }, { left: 80, top: 100 }],
  ['right', { x: 60, y: 3 }, { left: 80, top: 4 }, { left: 80, top: 16 }],
  ['left', { x: 900, y: 100 }, { right: 100, top: 88 }, { right: 100, top: 100 }],
] as const)('a tooltip %s of %j', (direction, point, panel, chevron) => {
  expect(placeTooltip(point, { w: 130, h: 25 }, direction, window)).toEqual({ panel, chevron });
});

test.each([
  ['with room', { x: 100, y: 100 }, { top: 100, left: 100 }],
  ['100 above the bottom', { x: 100, y: 700 }, { top: 460, left: 100 }],
  ['at the right edge', { x: 900, y: 100 }, { top: 100, left: 680 }],
  ['just fitting', { x: 780, y: 560 }, { top: 560, left: 780 }],
])('a context menu of six rows, %s', (_name, point, place) => {
  expect(placeContextMenu(point, { w: 220, h: 240 }, window)).toEqual(place);
});

test('a context menu that fits to no side begins at the edge', () => {
  expect(placeContextMenu({ x: 10, y: 100 }, { w: 360, h: 240 }, { w: 365, h: 300 })).toEqual({
    top: 0,
    left: 0,
  });
  expect([contextMenuMaxWidth({ w: 400, h: 1 }), contextMenuMaxWidth({ w: 420, h: 1 })]).toEqual([360, 400]);
});

const list = { left: 100, top: 300, w: 200 };

test.each([
  ['beside its row', 2, 4, window, { left: 310, top: 390, width: 200 }],
  ['ending at its row when it is too long', 9, 4, window, { left: 310, top: 566, width: 200 }],
  ['above its row in a narrow window', 2, 4, { w: 409, h: 800 }, { left: 140, bottom: 410, width: 160 }],
])('a submenu lies %s', (_name, index, count, size, place) => {
  expect(placeSubmenu({ list, rowHeight: 44, index, count }, size)).toEqual(place);
});
