import { expect, test } from 'vitest';
import { Crossings } from './crossings.ts';

const METRES_A_DEGREE = 111_195;
const at = (north: number) => ({ latitude: north / METRES_A_DEGREE, longitude: 0 });
const fence = (id: number, north: number, enter: number, leave: number) => ({
  ...at(north),
  name: '',
  corp: false,
  radius: 250,
  id,
  enter,
  leave,
});

test.each([
  ['the first position is no crossing', [0, 1000], [0, 2]],
  ['in and out', [1000, 100, 0, 1000], [0, 1, 0, 2]],
  ['jitter at the edge', [300, 245, 260, 240, 270, 300], [0, 1, 0, 0, 0, 2]],
  ['arriving counts over leaving, and 0 changes nothing', [0, 5000, 9000], [0, 3, 0]],
  ['a position that is no number', [0, NaN, 0], [0, 0, 0]],
])('%s', (_name, way, statuses) => {
  const crossings = new Crossings();
  crossings.setFences([fence(1, 0, 1, 2), fence(2, 5000, 3, 0)]);
  expect(way.map((north) => crossings.moveTo(at(north)) ?? 0)).toEqual(statuses);
});

test('a fence that is added later takes its side from the last position', () => {
  const crossings = new Crossings();
  crossings.setFences([fence(2, 5000, 3, 0)]);
  crossings.moveTo(at(0));
  crossings.setFences([fence(1, 0, 1, 2), fence(2, 5000, 3, 0)]);
  expect(crossings.moveTo(at(1000))).toBe(2);
});
