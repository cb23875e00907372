import { send } from '../../core/bus.ts';
import { ce } from '../../core/dom/elements.ts';
import { Locale } from '../../core/locale.ts';
import { METRICS } from '../../core/view/metrics.ts';
import { icon } from '../../widgets/icon.ts';
import { handlePress } from '../../widgets/press.ts';

/** Adds the button that floats over a phone's list. Desktops have their keypad elsewhere. */
export function addKeypadButton(container: HTMLElement): void {
  if (METRICS.STATIC_LAYOUT) return;
  const button = ce('button', 'dialpad-float-btn', '', container);
  container.classList.add('with-keypad-button');
  button.type = 'button';
  button.ariaLabel = Locale.S.Keypad;
  ce('span', icon('keypad-filled'), '', button);
  handlePress(button, () => send('showSubPage', { view: 'phonekeypad' }));
}
