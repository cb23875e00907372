import { CALL_VIEW } from '../../../calls/ui/constants.ts';
import { CALL_UI } from '../../../calls/ui/index.ts';
import { setClass } from '../../../core/dom/elements.ts';
import { handleClick } from '../../../core/dom/events.ts';
import { Locale } from '../../../core/locale.ts';
import type { PhoneFrame } from './caller-block.ts';

/** Floats over the app while the user works in it during a call, and leads back to the call. */
export class ReturnButton {
  private readonly area: HTMLElement;
  private readonly button: HTMLElement;

  constructor(area: HTMLElement, { toFloatingBtn, toFloatingText }: PhoneFrame) {
    this.area = area;
    this.button = toFloatingBtn;
    toFloatingText.textContent = Locale.S.ReturnToCall;
    handleClick(toFloatingBtn, () => CALL_UI.showView(CALL_VIEW.ACTIVE));
  }

  get isShown(): boolean {
    return !this.button.hidden;
  }

  show(isShown: boolean): void {
    this.button.hidden = !isShown;
    setClass(this.area, 'inCallTO-banner-show', isShown);
    setClass(this.area, 'inCallTO-banner-hide', !isShown);
  }
}
