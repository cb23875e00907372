import { build } from '../../../core/build.ts';
import { Locale } from '../../../core/locale.ts';
import { SETTINGS } from '../../../server/settings/index.ts';
import { DEPLOYU } from '../../../deploy/deployu.ts';
import type { DeployuInit } from '../../../deploy/view-state.ts';
import { deployuPage } from './page.ts';

/** Asks for the deployment code. */
export class deployuAuthCode extends deployuPage {
  private readonly code: ReturnType<typeof this.addField>;

  constructor(parent: HTMLElement, init: DeployuInit) {
    super(parent, init);
    this.addHint(Locale.S.DeployuCodeHint);
    this.code = this.addField('authCodeValue', Locale.S.EnterAuthenticationCode);
    this.code.setValue(init.deployRequest?.authtoken ?? '');
    if (build.win10 && !this.changeCredentials) {
      this.addOptionalButton('importButton', Locale.S.Import, DEPLOYU.importBtnClick);
    }
    const canLogIn = SETTINGS.zamServer() && SETTINGS.zamUser() && SETTINGS.zamPassword();
    const withQr = build.android || build.ios;
    this.addButtons({ applyOnly: !canLogIn, withQr, loginInsteadOfCancel: true });
  }

  getInputValue(): string {
    return this.code.getValue();
  }

  override applyBtnClick(): void {
    DEPLOYU.applyAuthCode(this.getInputValue());
  }

  /** Leads back to the login with what is stored. */
  override cancelBtnClick(): void {
    DEPLOYU.cancelButtonClick(true);
  }
}
