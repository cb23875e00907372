import { LOG } from '../core/log.ts';
import { neighbours } from '../neighbours.ts';
import { hasPreviousSession } from '../server/settings/previous-session.ts';
import { submitAuthCode } from './codes.ts';
import { askView, viewState } from './viewState.ts';
import { whatNext } from './whatNext.ts';

/** Begins in the view that has just opened, or begins again after an error. */
export function start(): void {
  const { deployRequest, changeCredentials } = viewState.init;
  if (deployRequest) submitAuthCode(undefined, undefined, deployRequest);
  else whatNext(changeCredentials ? 'changeCredentials' : null, true);
}

/** Leaves the present page: to the first one, or with `restart` to a login with what is stored. */
export function cancelButtonClick(restart: boolean): void {
  LOG.i('deployu', 'cancelButtonClick()');
  if (restart) {
    viewState.init.autoLogin = true;
    neighbours.restart?.();
    return;
  }
  for (const controlName of ['authCodeValue', 'pinCodeValue', 'passwordValue'] as const) {
    askView({ message: 'updateControlValue', controlName, value: '' });
  }
  whatNext(null, hasPreviousSession());
}
