import { Messenger } from '../../core/bus.ts';
import { handleEvent } from '../../core/dom/events.ts';
import { holdoff } from '../../core/utils/holdoff.ts';
import { kivo } from '../../core/kivo.ts';
import { Locale } from '../../core/locale.ts';
import { SearchBox } from '../../widgets/search-box.ts';

/** In ms after the last key: beside the list, somebody's card opens each time. */
const PAUSE = 200;

let query = '';

/** What somebody has typed into a desktop's header. */
export function getFilterQuery(): string {
  return query;
}

/** The search in a desktop's header. It finds people and conversations, and leads to people from every other page. */
export function headerSearch(container: HTMLElement): void {
  const box = new SearchBox(container, query);
  box.setPlaceholder(Locale.S.SearchContacts);
  box.input.ariaLabel = Locale.S.SearchContacts;
  const search = new holdoff(() => {
    if (['contacts', 'quillo'].includes(kivo.app.pages.currentPage ?? '')) {
      Messenger.sendBroadcastMessage({ name: 'searchAllQuery', query });
    } else if (query) {
      Messenger.sendBroadcastMessage({ name: 'showPage', pageName: 'contacts' });
    }
  });
  box.onChange = (text, byReset) => {
    query = text.trim();
    search.delay(byReset ? 0 : PAUSE);
  };
  handleEvent(box.input, 'keydown', (event) => {
    if (event.key !== 'ArrowDown') return;
    event.preventDefault();
    Messenger.sendBroadcastMessage({ name: 'focusResults' });
  });
  box.onEnter = () => search.cancel(search.waiting());
}
