import { View } from '../www/app/core/view/view.ts';
import { ce, createDiv } from '../www/app/core/dom/elements.ts';
import { Chooser } from '../www/app/widgets/dialogs/chooser.ts';

/** Milliseconds in which a list shows that many rows, the last one selected. */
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

/** Opens pages of 30 views each. */
function openViews(pages: number): void {
  for (let page = 0; page < pages; page++) {
    const parent = new View('page', {}, createDiv(document.body));
    for (let part = 1; part < 30; part++) new View('part', {}, createDiv(document.body), parent);
  }
}

/** Milliseconds in which that many messages have been to all views. */
function broadcast(messages: number): number {
  const start = performance.now();
  while (messages--) View.sendBroadcastMessage({ name: 'refreshStatus' });
  return performance.now() - start;
}

export const stage = { fillChooser, openViews, broadcast };
Object.assign(globalThis, { stage });
