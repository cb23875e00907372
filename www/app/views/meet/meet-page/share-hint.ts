import { build } from '../../../core/build.ts';
import { ce, createDiv } from '../../../core/dom/elements.ts';
import { kivo } from '../../../core/kivo.ts';
import { Locale } from '../../../core/locale.ts';

/** By the platform's code for the operating system. */
const installers: Partial<Record<number, string>> = { 4: 'PellicApp.exe', 5: 'PellicApp.dmg' };

/** A browser can't tell whether the sharing app is there, so Share says where to get it. The style sheet shows it. */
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
