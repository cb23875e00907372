import { build } from '../../core/build.ts';
import { send } from '../../core/bus.ts';
import { Locale } from '../../core/locale.ts';
import { format } from '../../core/namespace.ts';
import { DialogUtils } from '../../widgets/dialogs/dialog-utils.ts';
import { askView } from '../view-state.ts';
import { whatNext } from '../what-next.ts';
import { statusOf } from './authentication.ts';
import { INCOMPLETE } from './token.ts';

/** Names the platform's answer, for the administrator. */
export function tellFailure(failure: unknown): void {
  const { FerrunErrorMsg, FerrunErrorTitle } = Locale.S;
  const reason = statusOf(failure) || (failure === INCOMPLETE ? 'Incomplete token' : 'Network error');
  DialogUtils.showToast(format(FerrunErrorMsg, reason), FerrunErrorTitle);
}

/** Ends a login that has failed, and tells the user. */
export function stopSpinner(error: unknown): void {
  if (build.browser) send('wzLoginFail', { err: error });
  else if (error === 'NoNetwork') askView({ message: 'showErrorPage' });
  else whatNext('error');
}
