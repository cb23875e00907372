import { ce } from '../../../core/dom/elements.ts';
import { Locale } from '../../../core/locale.ts';
import { addSpinner } from '../../../core/dom/spinners.ts';
import { DEPLOYU } from '../../../deploy/deployu.ts';
import { deployuPage } from './page.ts';

/** Shows that something is under way. */
export class deployuSpinner extends deployuPage {
  private readonly text: HTMLElement;

  constructor(parent: HTMLElement, retry = DEPLOYU.tryAgain) {
    super(parent);
    this.container.classList.add('gate-wait');
    addSpinner(this.container);
    this.text = ce('p', 'gate-hint', Locale.S.Connecting, this.container);
    this.text.tabIndex = -1;
    const trouble = this.addHint(Locale.S.CallLogServerError);
    trouble.role = 'status';
    this.addOptional('spinnerTrouble', trouble);
    this.addOptionalButton('spinnerRetry', Locale.S.Retry, retry);
    this.addOptionalButton('spinnerCancel', Locale.S.Cancel, DEPLOYU.stopWaiting);
  }

  override onShown(): void {
    this.text.focus();
  }
}
