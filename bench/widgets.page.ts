import { View } from '../www/app/core/view/view.ts';
import { ce, createDiv } from '../www/app/core/dom/elements.ts';
import { Chooser } from '../www/app/widgets/dialogs/chooser.ts';

/** The time for a list to show this many rows, with the last one selected, in ms. */
function fillChooser(rows: number): number {
  const list = ce('ul', '', '', document.body);
  const chooser = new Chooser(
    list,
    Array.from({ length: rows }, (_, index) => `Row ${index}`),
  );
  const start = performance.now();
  chooser.fill('', (item) => item === `Row ${rows - 1}`);
  const took = performance.now() - start;
  if (chooser.index !== rows - 1 || list.childElementCount !== rows) throw new Error('Rows are missing');
  list.remove();
  return took;
}

/** Opens this many pages with 30 views each. */
function openViews(pages: number): void {
  for (let page = 0; page < pages; page++) {
    const parent = new View('page', {}, createDiv(document.body));
    for (let part = 1; part < 30; part++) new View('part', {}, createDiv(document.body), parent);
  }
}

/** The time for this many messages to reach all views, in ms. */
function broadcast(messages: number): number {
  const start = performance.now();
  while (messages--) View.sendBroadcastMessage({ name: 'refreshStatus' });
  return performance.now() - start;
}

export const stage = { fillChooser, openViews, broadcast };
Object.assign(globalThis, { stage });
