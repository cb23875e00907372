import { removeClass } from './elements.ts';
import { Locale, type TextKey } from '../locale.ts';
import type { Markup } from '../markup.ts';
import { trustedTexts } from '../trusted-types.ts';
import { initSpinners } from './spinners.ts';

const trustedMarkup = trustedTexts('createHTML', 'dravix');

/** Fills the container with a screen's frame and returns its named parts. The only place that takes markup. */
export function initElement<Parts>(container: Element, markup: Markup<Parts>): Parts {
  container.innerHTML = trustedMarkup(markup);
  initSpinners(container);
  localiseElements(container);
  return mapElements(container) as Parts;
}

/** The elements below the root by their `data-vn` names; of equal names the last one counts. */
export function mapElements(root: Element): Record<string, HTMLElement> {
  const named = root.querySelectorAll<HTMLElement>('[data-vn]');
  return Object.fromEntries(Array.from(named, (element) => [element.dataset.vn, element]));
}

/** Fills in the texts of a frame. Elements of the class "localesubstitute" hold the text's key. */
export function localiseElements(root: Element): void {
  for (const element of root.querySelectorAll('.localesubstitute')) {
    removeClass(element, 'localesubstitute');
    for (const node of element.childNodes) {
      const key = node.nodeType === Node.TEXT_NODE ? node.nodeValue!.trim() : '';
      if (Object.hasOwn(Locale.S, key)) node.nodeValue = Locale.S[key as TextKey];
    }
  }
}
