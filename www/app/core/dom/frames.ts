import type { TrustedTypePolicy, TrustedTypesWindow } from 'trusted-types/lib/index.js';
import { removeClass } from './elements.ts';
import { Locale, type TextKey } from '../locale.ts';
import type { Markup } from '../markup.ts';
import { initSpinners } from './spinners.ts';

/** The page's content policy knows it by name. Made once, by the first screen. */
let policy: Pick<TrustedTypePolicy, 'createHTML'> | undefined;

/** Fills the container with a screen's frame and returns its named parts. The only place that takes markup. */
export function initElement<Parts>(container: Element, markup: Markup<Parts>): Parts {
  policy ??= (window as unknown as TrustedTypesWindow).trustedTypes?.createPolicy('dravix', {
    createHTML: (text) => text,
  });
  container.innerHTML = (policy?.createHTML(markup) ?? markup) as string;
  initSpinners(container);
  localiseElements(container);
  return mapElements(container) as Parts;
}

/** The elements below the root by their `data-vn` names; of equal names the last one counts. */
export function mapElements(root: Element): Record<string, HTMLElement> {
  const named = root.querySelectorAll<HTMLElement>('[data-vn]');
  return Object.fromEntries(Array.from(named, (element) => [element.dataset.vn, element]));
}

/** Frames name their texts by key, in elements of the class "localesubstitute". */
export function localiseElements(root: Element): void {
  for (const element of root.querySelectorAll('.localesubstitute')) {
    removeClass(element, 'localesubstitute');
    for (const node of element.childNodes) {
      const key = node.nodeType === Node.TEXT_NODE ? node.nodeValue!.trim() : '';
      if (Object.hasOwn(Locale.S, key)) node.nodeValue = Locale.S[key as TextKey];
    }
  }
}
