import { build } from '../../../core/build.ts';
import { handleEvent } from '../../../core/dom/events.ts';
import { Locale } from '../../../core/locale.ts';
import { DEPLOYU } from '../../../deploy/deployu.ts';
import type { DeployuInit } from '../../../deploy/view-state.ts';
import { deployuPage } from './page.ts';

/** Asks for the PIN that protects a deployment code. */
export class deployuPinCode extends deployuPage {
  private readonly pin: ReturnType<typeof this.addField>;

  constructor(parent: HTMLElement, init: DeployuInit) {
    super(parent, init);
    this.addHint(Locale.S.DeployuPinHint);
    this.pin = this.addField('pinCodeValue', Locale.S.EnterPIN, 'password');
    if (build.android || build.ios) this.pin.input.inputMode = 'numeric';
    this.addButtons();
    handleEvent(this.container, 'keydown', (event) => this.cancelByEscape(event));
  }

  /** Cancels by Escape. A key that is still held from closing "Wrong pin" doesn't count. */
  private cancelByEscape(event: KeyboardEvent): void {
    if (event.key !== 'Escape' || event.repeat || !this.kivoCancelBtn) return;
    event.preventDefault();
    this.kivoCancelBtn.onClick();
  }

  getInputValue(): string {
    return this.pin.getValue();
  }

  override applyBtnClick(): void {
    DEPLOYU.applyPinCode(this.getInputValue());
  }
}
