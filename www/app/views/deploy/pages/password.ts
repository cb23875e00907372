import { Locale } from '../../../core/locale.ts';
import { showToast } from '../../../widgets/dialogs/ok-dialogs.ts';
import { DEPLOYU } from '../../../deploy/deployu.ts';
import { format } from '../../../core/namespace.ts';
import type { DeployuInit, ShownAccount } from '../../../deploy/view-state.ts';
import { deployuPage, LONGEST_PASSWORD } from './page.ts';

/** Asks for a password that is missing or was refused, or only for the user's consent to the account. */
export class deployuPassword extends deployuPage {
  private readonly account: HTMLElement;
  private needsPassword = true;
  private readonly user: ReturnType<typeof this.addField>;
  private readonly password: ReturnType<typeof this.addField>;

  constructor(parent: HTMLElement, init: DeployuInit) {
    super(parent, init);
    this.account = this.addHint('');
    this.user = this.addField('passwordUser', Locale.S.EnterUserName);
    this.addOptional('passwordUser', this.user.container);
    this.password = this.addField('passwordValue', Locale.S.EnterPassword, 'password');
    this.addButtons();
  }

  getPasswordInputValue(): string {
    return this.password.getValue();
  }

  showAccount({ server, user, needsPassword }: ShownAccount): void {
    this.account.textContent = format(Locale.S.SignInToAs, server, user);
    this.needsPassword = needsPassword;
    this.password.container.hidden = !needsPassword;
    this.password.setValue('');
    this.refreshApply();
  }

  protected override canApply(): boolean {
    return !this.needsPassword || Boolean(this.getPasswordInputValue());
  }

  override onShown(): void {
    if (!this.needsPassword) this.kivoApplyBtn?.wrapper.focus();
  }

  override applyBtnClick(): void {
    const password = this.getPasswordInputValue();
    if (password.length > LONGEST_PASSWORD) showToast(Locale.S.LoginFailed, Locale.S.LoginError);
    else DEPLOYU.applyPassword(this.user.getValue(), password);
  }
}
