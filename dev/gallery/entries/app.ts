import { ce, createDiv } from '../../../www/app/core/dom/elements.ts';
import { opener, section } from '../parts.ts';
import type { Entry } from './index.ts';

/** The app itself in a window whose right edge can be dragged, or set to a width of each layout. */
export const app: Entry = {
  name: 'app',
  title: 'The app in its layouts',
  show(stage) {
    const buttons = section(stage, 'The app in its layouts', 'Drag the right edge, or choose a width.');
    const frame = createDiv(stage, 'gallery-window');
    for (const width of [390, 1024, 1440]) {
      opener(buttons, `${width}`, () => (frame.style.width = `${width}px`));
    }
    const page = ce('iframe', '', '', frame);
    page.title = 'Dravix';
    page.src = 'index.html';
  },
};
