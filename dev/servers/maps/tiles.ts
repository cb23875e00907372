import { createRequire } from 'node:module';
import { feature } from 'topojson-client';
import { places } from './places.ts';

/** The side of a tile in pixels. */
const SIZE = 256;
const MOST_LATITUDE = 85;

/** Each from 0 to 1 across the world, beginning at its north-west corner. */
type Point = [x: number, y: number];

interface Outline {
  points: Point[];
  box: [west: number, north: number, east: number, south: number];
}

function project(lng: number, lat: number): Point {
  const angle = (Math.max(-MOST_LATITUDE, Math.min(MOST_LATITUDE, lat)) * Math.PI) / 180;
  return [(lng + 180) / 360, (1 - Math.asinh(Math.tan(angle)) / Math.PI) / 2];
}

/** The outline of a ring. If it crosses the date line, it goes on beyond the edge. */
function outlineOf(ring: number[][]): Outline {
  let last = ring[0]![0]!;
  const points = ring.map(([lng, lat]) =>
    project((last = lng! + Math.round((last - lng!) / 360) * 360), lat!),
  );
  const [xs, ys] = [points.map(([x]) => x), points.map(([, y]) => y)];
  return { points, box: [Math.min(...xs), Math.min(...ys), Math.max(...xs), Math.max(...ys)] };
}

function readOutlines(): Outline[] {
  const world = createRequire(import.meta.url)('world-atlas/countries-50m.json');
  const countries = feature(world, world.objects.countries) as unknown as GeoJSON.FeatureCollection;
  return countries.features.flatMap(({ geometry }) => {
    if (geometry.type === 'Polygon') return [outlineOf(geometry.coordinates[0]!)];
    return geometry.type === 'MultiPolygon' ? geometry.coordinates.map(([ring]) => outlineOf(ring!)) : [];
  });
}

let outlines: Outline[] | undefined;

/** Land and borders, a grid that shows the scale, and the names of the places. */
export function drawTile(zoom: number, column: number, row: number): string {
  const count = 2 ** zoom;
  const toPixel = ([x, y]: Point): Point => [(x * count - column) * SIZE, (y * count - row) * SIZE];
  const land = (outlines ??= readOutlines())
    .filter(({ box: [west, north, east, south] }) => {
      const [[left, top], [right, bottom]] = [toPixel([west, north]), toPixel([east, south])];
      return left < SIZE && top < SIZE && right > 0 && bottom > 0;
    })
    .map(({ points }) => `<path d="M${pathOf(points.map(toPixel))}Z"/>`);
  const names = places
    .filter((place) => zoom >= place.zoom)
    .map(({ label, lat, lng }) => ({ name: label.split(',')[0], at: toPixel(project(lng, lat)) }))
    .filter(({ at }) => at.every((value) => Math.abs(value - SIZE / 2) < SIZE))
    .map(
      ({ name, at: [x, y] }) =>
        `<circle cx="${x}" cy="${y}" r="3"/><text x="${x + 7}" y="${y + 4}">${name}</text>`,
    );
  return (
    `<svg xmlns="http://www.w3.org/2000/svg" width="${SIZE}" height="${SIZE}">` +
    `<rect width="100%" height="100%" fill="#bcdcf2"/><g fill="#f1efe6" stroke="#b3ab9c">${land.join('')}</g>` +
    `<path d="M0 .5H256M0 128.5H256M.5 0V256M128.5 0V256" stroke="#0000000f"/>` +
    `<g font-family="sans-serif" font-size="13" fill="#3c444d">${names.join('')}</g></svg>`
  );
}

/** The path for some points. Those far outside the tile are moved to a frame around it. */
function pathOf(pixels: Point[]): string {
  const near = (value: number) => Math.round(Math.max(-8 * SIZE, Math.min(8 * SIZE, value)));
  const texts = pixels.map(([x, y]) => `${near(x)} ${near(y)}`);
  return texts.filter((text, index) => text !== texts[index - 1]).join('L');
}
