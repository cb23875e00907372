import { buildSettings } from '../../../www/start/settings.ts';
import type { Server } from '../front/front.ts';
import { json, Refusal, type Answer } from '../front/messages.ts';
import { routesOf } from '../front/routes.ts';
import { places, type Place } from './places.ts';
import { drawTile } from './tiles.ts';

const MOST_HITS = 5;
/** Up to these distances, in km, a point counts as at a place and as near one. */
const [AT, NEAR] = [0.5, 600];
const KM_A_DEGREE = 111;

const findRoute = routesOf<(query: URLSearchParams, params: Record<string, string>) => Answer>({
  'GET /maps/tiles/:z/:x/:y.svg'(_query, params) {
    const [z, x, y] = [Number(params.z), Number(params.x), Number(params.y)];
    if (![z, x, y].every(Number.isInteger) || z > 20) throw new Refusal(404, 'There is no such tile');
    return {
      headers: { 'Content-Type': 'image/svg+xml', 'Cache-Control': 'max-age=3600' },
      body: drawTile(z, x, y),
    };
  },
  'GET /maps/places/search'(query) {
    const words = wordsOf(query.get('q') ?? '');
    const matches = ({ label }: Place) =>
      words.every((word) => wordsOf(label).some((each) => each.startsWith(word)));
    return collection(words.length > 0 ? places.filter(matches).slice(0, MOST_HITS) : []);
  },
  'GET /maps/places/place': (query) => collection(places.filter(({ id }) => id === query.get('id'))),
  'GET /maps/places/reverse'(query) {
    const [lat, lng] = [parseFloat(query.get('lat') ?? ''), parseFloat(query.get('lng') ?? '')];
    if (Number.isNaN(lat + lng)) throw new Refusal(400, 'That is no position');
    const kmTo = (place: Place) =>
      KM_A_DEGREE * Math.hypot(place.lat - lat, (place.lng - lng) * Math.cos((lat * Math.PI) / 180));
    const nearest = places.reduce((best, place) => (kmTo(place) < kmTo(best) ? place : best));
    const km = kmTo(nearest);
    const label = km < AT ? nearest.label : `${Math.ceil(km)} km from ${nearest.label}`;
    return collection(km < NEAR ? [{ ...nearest, label, lat, lng }] : []);
  },
});

const wordsOf = (text: string): string[] => text.toLowerCase().match(/[\p{L}\d]+/gu) ?? [];

function collection(found: Place[]): Answer {
  const features = found.map(({ id, label, lat, lng }) => ({
    type: 'Feature',
    id,
    properties: { label },
    geometry: { type: 'Point', coordinates: [lng, lat] },
  }));
  return json({ type: 'FeatureCollection', features });
}

/** A map of the world in tiles. A few dozen places can be searched, and give points their names. */
export const mapsServer: Server = {
  name: 'maps',
  resolve({ method, path, query }) {
    const route = findRoute(method, path);
    if (!route) return undefined;
    const run = () => {
      if (query.get('key') !== buildSettings.maps.key) throw new Refusal(403, 'The key is not known');
      return route.handler(query, route.params);
    };
    return { name: route.name, run };
  },
};
