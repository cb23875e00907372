import type { Page } from 'playwright-core';

/**
 * The labels on the screen that are cut off, break within their only word, or reach out of their control or the
 * window.
 */
export const cutLabels = (page: Page, labels: string[]): Promise<string[]> =>
  page.evaluate((wanted) => {
    const known = new Set(wanted.map((label) => label.trim()));
    const cut = new Set<string>();
    const texts = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT);
    for (let text; (text = texts.nextNode());) {
      const label = text.textContent!.trim();
      const owner = text.parentElement!;
      const isShown = owner.checkVisibility({ opacityProperty: true, visibilityProperty: true });
      if (!known.has(label) || !isShown || owner.closest('[inert]')) continue;
      const range = new Range();
      range.selectNode(text);
      const ink = range.getBoundingClientRect();
      // Elements completely beside the window are waiting there: the actions behind a swipe, or the next tab's page.
      if (ink.left >= innerWidth || ink.right <= 0) continue;
      const isOneWord = /^\p{Script=Latin}+$|^\p{Script=Cyrillic}+$/u.test(label);
      if (isOneWord && range.getClientRects().length > 1) cut.add(label);
      for (let box: HTMLElement | null = owner; box; box = box.parentElement) {
        const { overflowX, display } = getComputedStyle(box);
        const room = box.getBoundingClientRect();
        // Texts only for screen readers and texts that scroll sideways are not cut off.
        if ((room.width <= 1 && display !== 'contents') || (box.role === 'tablist' && overflowX === 'auto'))
          break;
        const confines = overflowX !== 'visible' || box.matches('button, [role=button], [role=tab], body');
        if (confines && (ink.left < room.left - 1 || ink.right > room.right + 1)) cut.add(label);
      }
    }
    return [...cut];
  }, labels);
