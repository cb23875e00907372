import { domOperations } from '../core/dom/operations.ts';
import { kivo } from '../core/kivo.ts';
import { Locale } from '../core/locale.ts';
import { LOG } from '../core/log.ts';
import { alt } from '../core/tracing/usage-metrics.ts';
import { hasPreviousSession } from '../server/settings/stored/previous-session.ts';
import { configError } from './error-dialog.ts';
import { importOnce } from './import/start.ts';
import { decide, type Failure, type Outcome, type PageName } from './login/outcome.ts';
import { ResultCode } from './results.ts';
import { askView, onPage, showPage, viewState, type ControlName } from './view-state.ts';

/** What the person types on a page first. */
const firstFields: Partial<Record<PageName, ControlName>> = {
  AUTH_CODE: 'authCodeValue',
  PIN: 'pinCodeValue',
  PASSWORD: 'passwordValue',
};

/**
 * Every step of deployment and login ends here: it leads the view to the page that comes next, and says what
 * went wrong. Who has been here before is taken to the manual login, where a step prefers that.
 */
export function whatNext(outcome?: Outcome, preferManual = false): void {
  domOperations.clearFocus();
  const hasTypedPassword = Boolean(viewState.controls?.PASSWORD.getPasswordInputValue());
  const { page, text, error } = decide(outcome, hasTypedPassword);
  if (outcome && typeof outcome === 'object') LOG.e('deployu', lineFor(outcome));
  if (outcome === 'wpassword')
    askView({ message: 'updateControlValue', controlName: 'passwordValue', value: '' });

  const next = preferManual && hasPreviousSession() ? 'MANUAL_LOGIN' : page;
  showPage(next, preferManual || next === 'SPINNER');
  if (page === 'AUTH_CODE') importOnce();
  const field = firstFields[next];
  const focus = () => field && askView({ message: 'setFocus', controlName: field });
  if (!text) {
    focus();
    return;
  }
  if (text !== 'MissingInputParams' && text !== 'WrongPin')
    kivo.logCheckpoint(alt.checkpoint.DeploymentError);
  const { DeployuError, [text]: message } = Locale.S;
  onPage(() => configError(DeployuError, message, error?.number, error?.status, focus));
}

function lineFor({ code, reason, httpCode }: Failure): string {
  switch (code) {
    case ResultCode.SERVER_REJECTED:
      return `Deployu failed with error code = ${reason}, status: ${httpCode}`;
    case ResultCode.REQUEST_CANCELLED:
      return `Get config request was cancelled${reason ? ` due to ${reason}` : ''}`;
    case ResultCode.CONNECTION_CHECKED:
      return `ZAM connection check result code: ${reason}, status: ${httpCode}`;
    default:
      return `Redirect server failed with code = ${code}`;
  }
}
