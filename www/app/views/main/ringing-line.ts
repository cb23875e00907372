import type { CallV2 } from '../../calls/model/call.ts';
import type { CallUiEntry } from '../../calls/ui/list/entry.ts';
import { ce } from '../../core/dom/elements.ts';
import { Locale } from '../../core/locale.ts';
import { readOut } from '../../widgets/layers.ts';
import { isOffered } from './ringing-card.ts';

/** Tells screen readers who calls where no focus does: the user types, or talks to somebody. */
export class RingingLine {
  private readonly element: HTMLElement;
  /** The calls that still ring, and whom the line names. */
  private told: readonly CallV2[] = [];
  private named: CallV2 | undefined;

  constructor(container: HTMLElement) {
    this.element = readOut(ce('p', 'spoken', '', container));
  }

  follow(calls: readonly CallUiEntry[], known: CallV2 | undefined): void {
    const entries = calls.filter((each) => isOffered(each) && each.callV2 !== known);
    const next = entries.find(({ callV2 }) => !this.told.includes(callV2));
    if (next) this.named = next.callV2;
    this.told = entries
      .map(({ callV2 }) => callV2)
      .filter((call) => call === this.named || this.told.includes(call));
    const entry = entries.find(({ callV2 }) => callV2 === this.named);
    const news = entry ? `${Locale.S.IncomingCall} ${entry.displayLabel || Locale.S.UnknownCaller}` : '';
    // The same text is read out again if it is written again.
    if (next || this.element.textContent !== news) this.element.textContent = news;
  }
}
