import { handleEvent } from '../../../core/dom/events.ts';
import { kivo } from '../../../core/kivo.ts';
import { isInputFocused } from '../../../core/utils/page.ts';
import type { PageHost } from './page-host.ts';

/** What takes all input while it is open. */
const layers = 'dialog:modal, .fullscreenblocker, .contextmenu-blocker';
/** What stands in the place of its page's content. */
const panels = 'ferrun-chat-info:not([hidden])';

/** The way back leads out of the newest layer first, as the Escape key does. Tells whether there is one. */
export function closeTopLayer(): boolean {
  const layer = [...document.querySelectorAll(layers)].at(-1) ?? document.querySelector(panels);
  layer?.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', bubbles: true, cancelable: true }));
  return layer !== null;
}

/** The Escape key leads back as the arrow does. In a field, it means the field. */
export function leaveByEscape(host: PageHost, area: EventTarget): void {
  const leave = (event: KeyboardEvent) => {
    const isForHost = event.key === 'Escape' && !event.defaultPrevented && !isInputFocused(true);
    if (!isForHost || !kivo.app.userInputEnabled || host.pageStack.length === 0) return;
    event.preventDefault();
    host.goBack();
  };
  handleEvent(area, 'keydown', leave, { signal: host.signal });
}
