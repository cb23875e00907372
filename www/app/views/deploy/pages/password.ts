import { Locale } from '../../../core/locale.ts';
import { showToast } from '../../../widgets/notices/toasts.ts';
import { DEPLOYU } from '../../../deploy/deployu.ts';
import type { DeployuInit } from '../../../deploy/view-state.ts';
import { deployuPage, LONGEST_PASSWORD } from './page.ts';

/** Asks for the password that a configuration lacks or the server has refused. */
export class deployuPassword extends deployuPage {
  private readonly user: ReturnType<typeof this.addField>;
  private readonly password: ReturnType<typeof this.addField>;

  constructor(parent: HTMLElement, init: DeployuInit) {
    super(parent, init);
    this.user = this.addField('passwordUser', Locale.S.EnterUserName);
    this.addOptional('passwordUser', this.user.container);
    this.password = this.addField('passwordValue', Locale.S.EnterPassword, 'password');
    this.addButtons();
  }

  getPasswordInputValue(): string {
    return this.password.getValue();
  }

  protected override canApply(): boolean {
    return Boolean(this.getPasswordInputValue());
  }

  override applyBtnClick(): void {
    const password = this.getPasswordInputValue();
    if (password.length > LONGEST_PASSWORD) showToast(Locale.S.LoginFailed, Locale.S.LoginError);
    else DEPLOYU.applyPassword(this.user.getValue(), password);
  }
}
