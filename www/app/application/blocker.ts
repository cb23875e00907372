import { createDiv } from '../core/dom/elements.ts';
import { handleClick } from '../core/dom/events.ts';

/** Lies over the main area while touches must not reach it. */
export interface Blocker extends HTMLDivElement {
  /** Overrides every request to show or hide it. */
  kivoForceDisplay?: boolean;
  /** What a tap on it does. Whoever shows it may set this; hiding it takes it back. */
  kivoOnClick(): void;
  /** With `force`, the blocker stays shown until it is hidden with `force` false. */
  kivoDisplay(show: boolean, force?: boolean): void;
}

export function createBlocker(parent: Node): Blocker {
  const blocker: Blocker = Object.assign(createDiv(parent, 'blocker'), {
    kivoOnClick: () => {},
    kivoDisplay(show: boolean, force?: boolean) {
      if (force === true) blocker.kivoForceDisplay = true;
      if (force === false) delete blocker.kivoForceDisplay;
      const shows = blocker.kivoForceDisplay ?? show;
      blocker.style.display = shows ? 'block' : '';
      if (!shows) blocker.kivoOnClick = () => {};
    },
  });
  handleClick(blocker, () => blocker.kivoOnClick());
  return blocker;
}
