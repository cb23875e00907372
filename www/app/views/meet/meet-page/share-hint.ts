import { build } from '../../../core/build.ts';
import { ce, createDiv } from '../../../core/dom/elements.ts';
import { kivo } from '../../../core/kivo.ts';
import { Locale } from '../../../core/locale.ts';

/** The sharing app's installer for each operating system, by the platform's code. */
const installers: Partial<Record<number, string>> = { 4: 'PellicApp.exe', 5: 'PellicApp.dmg' };

/** Says where to get the sharing app. A browser can't tell whether it is there. The style sheet shows the hint. */
export function addShareHint(container: HTMLElement): void {
  const { BF = '', OS = 0 } = kivo.platformData ?? {};
  const installer = installers[OS];
  if (!build.browser || !installer || !['safari', 'edge', 'chrome'].includes(BF)) return;
  const { ZEBShareTooltip1: needsApp, ZEBShareTooltip2: download, ZEBShareTooltip3: hasApp } = Locale.S;
  const hint = createDiv(container, 'share-hint');
  ce('p', '', needsApp, hint);
  const base = location.origin + (/^.*?\/kvt/.exec(location.pathname)?.[0] ?? '/kvt');
  Object.assign(ce('a', '', download, hint), {
    href: `${base}/wcrs$/${installer}`,
    download: installer,
  });
  ce('p', '', hasApp, hint);
}
