import type { Placement } from '@floating-ui/dom';
import { shortText } from '../../../app/core/text/long-text.ts';
import { keepBeside } from './placing.ts';

const delay = 400;

/**
 * Gives a tooltip to everything in the root that has `data-tooltip`; `data-tooltip-placement` may list its
 * preferred sides. One set of listeners serves any number of elements.
 */
export function showTooltips(root: HTMLElement, signal: AbortSignal): void {
  let owner: HTMLElement | null = null;
  let timer: ReturnType<typeof setTimeout> | undefined;
  let close: (() => void) | undefined;

  const hide = () => {
    clearTimeout(timer);
    close?.();
    close = undefined;
    owner = null;
  };
  const point = ({ target }: Event) => {
    const pointed = (target as Element).closest<HTMLElement>('[data-tooltip]');
    if (pointed === owner) return;
    hide();
    owner = pointed;
    if (pointed) timer = setTimeout(() => (close = open(pointed)), delay);
  };

  root.addEventListener('pointerover', (event) => event.pointerType === 'mouse' && point(event), { signal });
  root.addEventListener(
    'focusin',
    (event) => (event.target as Element).matches(':focus-visible') && point(event),
    { signal },
  );
  for (const type of ['pointerleave', 'pointerdown', 'focusout', 'keydown', 'scroll']) {
    root.addEventListener(type, hide, { signal, capture: type === 'scroll' });
  }
  signal.addEventListener('abort', hide);
}

function open(owner: HTMLElement): (() => void) | undefined {
  const { tooltip, tooltipPlacement = 'top bottom' } = owner.dataset;
  if (!tooltip || !owner.isConnected) return undefined;
  const tip = document.createElement('div');
  const textContent = shortText(tooltip);
  Object.assign(tip, { className: 'vx-tooltip', role: 'tooltip', popover: 'manual', textContent });
  document.body.append(tip);
  tip.showPopover();
  const stop = keepBeside(owner, tip, { placements: tooltipPlacement.split(' ') as Placement[] });
  return () => {
    stop();
    tip.remove();
  };
}
