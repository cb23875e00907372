import type { PageName } from '../../../deploy/login/outcome.ts';
import type { DeployuInit } from '../../../deploy/view-state.ts';
import { deployuAuthCode } from './auth-code.ts';
import { deployuDiagnostics } from './diagnostics.ts';
import { deployuError } from './error.ts';
import { deployuManualLogin } from './manual-login.ts';
import type { deployuPage } from './page.ts';
import { deployuPassword } from './password.ts';
import { deployuPinCode } from './pin-code.ts';
import { deployuSpinner } from './spinner.ts';

/** The pages as they lie side by side. Each is a class of its own that extends `deployuPage`, and a row here. */
export function makePages(parent: HTMLElement, init: DeployuInit) {
  return {
    AUTH_CODE: new deployuAuthCode(parent, init),
    PIN: new deployuPinCode(parent, init),
    PASSWORD: new deployuPassword(parent, init),
    SPINNER: new deployuSpinner(parent),
    ERROR: new deployuError(parent),
    MANUAL_LOGIN: new deployuManualLogin(parent, init),
    DIAGNOSTICS: new deployuDiagnostics(parent),
  } satisfies Partial<Record<PageName, deployuPage>>;
}
