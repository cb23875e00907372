import { CALL_VIEW } from '../../calls/ui/constants.ts';
import { on, send } from '../../core/bus.ts';
import { build } from '../../core/build.ts';
import { createDiv } from '../../core/dom/elements.ts';
import { slots } from '../../core/slots.ts';
import { getStyle } from '../../core/dom/page.ts';
import { JSView, type View } from '../../core/view/view.ts';

/** Lies over a phone's whole screen while somebody searches. */
export function mobileSearch(parent: View): void {
  const container = createDiv(parent.container, 'mob-search-container');
  createDiv(container, 'mob-search-top');
  const results = createDiv(container, 'mob-search-results');
  new JSView('searchAll', { showCancelButton: true }, createDiv(results, 'mob-search-view'), parent);
  container.hidden = true;

  const show = () => {
    container.hidden = false;
    if (!build.android) return;
    slots.PLATFORM_PLUGIN?.setStatusBarHexColour(getStyle(document.documentElement, '--brand'));
  };
  const hide = (keepsText = false) => {
    if (container.hidden) return;
    container.hidden = true;
    send('endSearch');
    if (!keepsText) send('resetSearch');
  };
  on('showMobileSearch', show, parent.signal);
  for (const name of ['hideMobileSearch', 'showSubPage'] as const) on(name, () => hide(), parent.signal);
  // A call hides the search. Afterwards it is back with its text.
  on('callUiEvent', ({ view }) => view !== CALL_VIEW.MAIN && hide(true), parent.signal);
}
