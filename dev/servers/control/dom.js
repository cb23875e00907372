// Functions for all parts of the control page.

/** @param {string} id */
export const byId = (id) => document.getElementById(id);

/** Makes an element. Texts are added as text, never as markup. */
export function el(tag, fields = {}, ...children) {
  const element = Object.assign(document.createElement(tag), fields);
  element.append(...children.filter((child) => child !== undefined && child !== false));
  return element;
}

/** Draws a list again if its data have changed. */
export function draw(id, items, row, empty = '') {
  const text = JSON.stringify(items);
  if (drawn.get(id) === text) return;
  drawn.set(id, text);
  const rows = items.map(row);
  if (!rows.length && empty) rows.push(el('li', { className: 'quiet' }, empty));
  byId(id).replaceChildren(...rows);
}
const drawn = new Map();

/** Carries out an action in the company, then updates the page. */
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

/** Shows an error for a while. */
export function say(text) {
  byId('fault').textContent = text;
  clearTimeout(fault);
  fault = setTimeout(() => (byId('fault').textContent = ''), 5000);
}
let fault = 0;
