import { expect, test } from 'vitest';
import { pageSizeFor, placePages, type ListSize, type Places, type Window } from './pages.ts';

const size: ListSize = { length: 1000, itemHeight: 65, pageSize: pageSizeFor(1280, 65) };
const at = (row: number, isDown = true): Window => ({ top: row * 65, bottom: row * 65 + 1280, isDown });

test.each<[what: string, before: Places, window: Window, after: Places]>([
  ['the beginning', [undefined, undefined], at(0), [0, 40]],
  ['both are seen: nothing moves', [0, 40], at(30), [0, 40]],
  ['down past the first', [0, 40], at(41), [80, 40]],
  ['up past the second', [80, 40], at(50, false), [0, 40]],
  ['near the beginning', [130, 90], at(95, false), [50, 90]],
  ['the last page ends with the list', [900, 940], at(945), [920, 960]],
  ['a jump down', [0, 40], at(500), [499, 539]],
  ['a jump up', [900, 860], at(500, false), [441, 481]],
  ['a jump to the end', [0, 40], at(980.3), [960, 1000]],
])('%s', (_what, before, window, after) => {
  expect(placePages(before, size, window)).toEqual(after);
});

test('a short list has one page, an empty one none', () => {
  const none = [undefined, undefined] as const;
  expect(placePages(none, { ...size, length: 12 }, at(0))).toEqual([0, undefined]);
  expect(placePages(none, { ...size, length: 0 }, at(0))).toEqual(none);
});

test('wherever somebody scrolls, the window is full of rows', () => {
  let seed = 7;
  const random = (below: number) => (seed = (seed * 48_271) % 2_147_483_647) % below;
  for (let list = 0; list < 60; list++) {
    const [longer, itemHeight, length] = [600 + random(3000), 40 + random(60), 1 + random(3000)];
    const shown: ListSize = { length, itemHeight, pageSize: pageSizeFor(longer, itemHeight) };
    const height = 200 + random(longer - 200);
    const end = Math.max(0, length * itemHeight - height);
    let places: Places = [undefined, undefined];
    let before = 0;
    for (let step = 0; step < 300; step++) {
      const far = [80, 900, 15_000, length * itemHeight][random(4)]!;
      const top = Math.max(0, Math.min(end, before + random(2 * far) - far));
      const window = { top, bottom: top + height, isDown: top > before };
      places = placePages(places, shown, window);
      before = top;

      const rows = places.flatMap((place) =>
        place === undefined ? [] : [{ from: place, to: Math.min(place + shown.pageSize, length) }],
      );
      const [first, last] = [
        Math.floor(top / itemHeight),
        Math.min(length, Math.ceil((top + height) / itemHeight)),
      ];
      for (let row = first; row < last; row++) {
        if (!rows.some(({ from, to }) => from <= row && row < to)) {
          throw new Error(`No row ${row} of ${length}: ${JSON.stringify({ places, window, shown })}`);
        }
      }
    }
  }
});
