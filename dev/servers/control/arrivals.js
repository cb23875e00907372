// Lists the requests and messages that the servers have received, the newest first.
import { byId, el } from './dom.js';

const maxShown = 300;
const list = byId('arrivals');
/**
 * The highest arrival number drawn so far. `refresh` sends it as `after`, so the server answers
 * with newer arrivals.
 */
let last = 0;

/** The names at which trouble can be made: the servers, and all operations that were seen. */
const places = new Set(['service', 'socket', 'redirect1', 'redirect2', 'configuration', 'cloud']);

export const lastArrival = () => last;

export function addArrivals(arrivals) {
  // Two refreshes can overlap and bring the same arrivals, so those already drawn are left out
  // here.
  const fresh = arrivals.filter(({ number }) => number > last);
  if (!fresh.length) return;
  last = fresh.at(-1).number;
  for (const { name } of fresh) places.add(name);
  byId('places').replaceChildren(...[...places].map((place) => new Option(place)));
  // Arrivals come oldest first and are reversed for the top of the list. Of 500 new ones, just the
  // last 300 get rows.
  list.prepend(...fresh.slice(-maxShown).reverse().map(arrivalRow));
  for (const old of [...list.children].slice(maxShown)) old.remove();
  filter();
}

function arrivalRow({ time, server, name, url, headers = {}, body, status }) {
  const lines = Object.entries(headers).map(([key, value]) => `${key}: ${value}`);
  const content = [url, lines.join('\n'), pretty(body)].filter(Boolean).join('\n\n');
  const summary = el(
    'summary',
    {},
    el('time', { className: 'quiet' }, new Date(time).toLocaleTimeString('en-GB')),
    el('b', {}, name),
    el('span', { className: status >= 400 ? 'failed' : 'quiet' }, String(status ?? server)),
  );
  return el('li', {}, el('details', {}, summary, el('pre', {}, content)));
}

/**
 * A body that isn't JSON, or JSON that was cut at 4000 characters, fails to parse and is shown as
 * it is.
 */
function pretty(body) {
  try {
    return JSON.stringify(JSON.parse(body), null, 2);
  } catch {
    return body;
  }
}

function filter() {
  const wanted = byId('filter').value.toLowerCase();
  for (const row of list.children) {
    row.hidden = !row.querySelector('summary').textContent.toLowerCase().includes(wanted);
  }
}
byId('filter').addEventListener('input', filter);
// `last` stays as it is, so cleared rows don't return with the next refresh.
byId('clear').addEventListener('click', () => list.replaceChildren());
