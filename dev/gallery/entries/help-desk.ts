import { section } from '../parts.ts';
import type { Entry } from './index.ts';

/** Only a link: the help desk signs in at the company, and so has a page of its own. */
export const helpDesk: Entry = {
  name: 'help-desk',
  title: 'Help desk',
  show(stage) {
    const row = section(
      stage,
      'Conversation, info panel and suggestions',
      'Let the customer ask on /control.',
    );
    row.append(
      Object.assign(document.createElement('a'), { href: 'desk.html', textContent: 'Open Farid’s desk' }),
    );
  },
};
