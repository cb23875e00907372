import type { CallV2 } from '../../calls/model/call.ts';
import type { CallUiEntry } from '../../calls/ui/list/entry.ts';
import { ce } from '../../core/dom/elements.ts';
import { Locale } from '../../core/locale.ts';
import { readOut } from '../../widgets/layers.ts';
import { isOffered } from './ringing-card.ts';

/** Tells screen readers who calls where no focus does: the user types, or talks to somebody. */
export class RingingLine {
  private readonly element: HTMLElement;

  constructor(container: HTMLElement) {
    this.element = readOut(ce('p', 'spoken', '', container));
  }

  follow(calls: readonly CallUiEntry[], known: CallV2 | undefined): void {
    const entry = calls.find((each) => isOffered(each) && each.callV2 !== known);
    const news = entry ? `${Locale.S.IncomingCall} ${entry.displayLabel || Locale.S.UnknownCaller}` : '';
    // Written anew, it would be read anew.
    if (this.element.textContent !== news) this.element.textContent = news;
  }
}
