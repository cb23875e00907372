import { roof } from '../../core/roof.ts';
import { isConfigFresh } from '../config/config.ts';
import { base64URL, getWZURL } from './sign-in-page.ts';
import { logCorrelationId } from './authentication.ts';
import * as constants from './constants.ts';
import { isSigningIn, parseAuthCode } from './exchange.ts';
import { stopSpinner } from './failure.ts';
import { setManualLogin, setManualServer, setManualUser } from './log-in.ts';
import { refreshWzAuthToken } from './refresh.ts';
import { isRelogin, reLoginWithToken, resetModel, setLoginFlowFinish, setServer } from './relogin.ts';
import { reloginRequired } from './renewal-timer.ts';
import { resetForNewLogin } from './reset.ts';
import { logoutUser } from './sign-out.ts';
import { didTokenRefreshFail, fetchWZAuthToken, getLastSuccessRefreshTime, isTokenFresh } from './token.ts';

/** Signs users in whose password the cloud platform checks, and keeps them signed in. */
export const WZAUTHMODEL = {
  ...constants,

  getWZURL,
  parseAuthCode,
  isSigningIn,
  isRelogin,
  reLoginWithToken,
  reloginRequired,
  refreshWzAuthToken,
  didTokenRefreshFail,
  getLastSuccessRefreshTime,
  isTokenFresh,
  fetchWZAuthToken,
  handle401ForNewToken,
  logoutUser,
  stopSpinner,
  setServer,
  setManualServer,
  setManualUser,
  setManualLogin,
  setLoginFlowFinish,
  resetForNewLogin,
  resetModel,
  base64URL,
  logCorrelationId,
};

/** Whether a refused token is too new to have expired: then the account itself may have changed. */
function handle401ForNewToken(): boolean {
  if (!isTokenFresh()) return false;
  if (!isConfigFresh()) roof.MODEL.fetchConfigAndRestart(401);
  return true;
}
