// What the parts of the control page share.

/** @param {string} id */
export const byId = (id) => document.getElementById(id);

/** Makes an element; texts go in as texts. */
export function el(tag, fields = {}, ...children) {
  const element = Object.assign(document.createElement(tag), fields);
  element.append(...children.filter((child) => child !== undefined && child !== false));
  return element;
}

/** Draws a list anew, but only when what it shows has changed. */
export function draw(id, items, row, empty = '') {
  const text = JSON.stringify(items);
  if (drawn.get(id) === text) return;
  drawn.set(id, text);
  const rows = items.map(row);
  if (!rows.length && empty) rows.push(el('li', { className: 'quiet' }, empty));
  byId(id).replaceChildren(...rows);
}
const drawn = new Map();

/** Has something done in the company; the page then looks again. */
export async function act(name, options = {}) {
  const response = await fetch(`/control/${name}`, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify(options),
  });
  const answer = await response.json().catch(() => undefined);
  say(response.ok ? '' : answer.message);
  document.dispatchEvent(new Event('acted'));
  return answer;
}

/** Shows what went wrong, for a while. */
export function say(text) {
  byId('fault').textContent = text;
  clearTimeout(fault);
  fault = setTimeout(() => (byId('fault').textContent = ''), 5000);
}
let fault = 0;
