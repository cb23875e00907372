import { isDesktopHost } from '../../core/bridge/shell.ts';
import { build } from '../../core/build.ts';
import { Deferred } from '../../core/deferred.ts';
import { Locale } from '../../core/locale.ts';
import { keepLocally } from '../../core/local-store.ts';
import { SETTINGS } from '../../server/settings/index.ts';
import { DialogUtils } from '../../widgets/dialogs/dialog-utils.ts';
import { PROVIDER_WZ_AUTH, PROVIDER_ZAM_AUTH } from '../cloud-sign-in/constants.ts';
import { checkUserAuthorization, isCloudUser, type WzAuthStatus } from './auth-status.ts';
import { WZAUTHMODEL } from '../cloud-sign-in/index.ts';
import { deployByLogin } from '../import/typed-login.ts';
import { completeLogin } from './complete-login.ts';
import { dropConfig } from './config-login.ts';
import { attemptLogin, endLogin } from './login-attempt.ts';
import { offerWayBack } from './way-back.ts';
import type { Credentials } from './verify-login.ts';
import { viewState } from '../view-state.ts';
import { whatNext } from '../what-next.ts';

/** Why a typed login has failed. Without the server, it shows none of the device's data. */
export type ManualLoginFailure = 'wpassword' | 'connectfail' | 'declined' | 'error';

/** A typed login on a phone or desktop deploys the client, instead of only logging in. */
let isFull = false;

export function enableFullManualLogin(deploys: boolean): void {
  isFull = deploys;
}

/**
 * Asks the server how the typed user signs in. If they have a password there, the callback gets the name to log in by;
 * others go on to the cloud platform's page.
 */
export async function checkManualWZLogin(
  typedServer: string,
  typedUser: string,
  onServerLogin: (userName: string) => void,
): Promise<WzAuthStatus | null | undefined> {
  dropConfig();
  const user = typedUser.toLowerCase();
  const server = hostIn(typedServer);
  WZAUTHMODEL.setManualServer(server);
  const answer = await checkUserAuthorization(user, server);
  if (isCloudUser(answer)) {
    const { email, loginid = '', username = email, accountId } = answer;
    if (loginid) SETTINGS.setUPN(loginid.toLowerCase());
    if (accountId) SETTINGS.setAccountId(accountId);
    WZAUTHMODEL.setManualUser(loginid ? email : username);
    SETTINGS.setAuthProvider(PROVIDER_WZ_AUTH);
    SETTINGS.setPrimaryEmail(email.toLowerCase());
    WZAUTHMODEL.resetForNewLogin();
    WZAUTHMODEL.setManualLogin(true);
    WZAUTHMODEL.reLoginWithToken(email.toLowerCase(), { loginFromDeployu: true }, loginid).catch((error) =>
      WZAUTHMODEL.stopSpinner(error),
    );
    return null;
  }
  SETTINGS.setAuthProvider(PROVIDER_ZAM_AUTH);
  WZAUTHMODEL.resetForNewLogin();
  const isOtherName = answer?.status === false && answer.error_code === 4 && answer.username;
  onServerLogin((isOtherName || user).toLowerCase());
  return answer;
}

/** The manual-login page's login. It ends in the app, or back where the person began. */
export function applyManualLogin(server: string, user: string, password: string): void {
  whatNext('spinner');
  if (localStorage.getItem('remember')) keepLocally('remember', user);
  const host = hostIn(server);
  const username = withoutServer(user, host);
  if (isFull && !build.browser && !isDesktopHost()) {
    SETTINGS.validatePassword(password, 3, username);
    return void deployByLogin({ host, username, password });
  }
  const { LoginFailed, CommsFailed, LoginError } = Locale.S;
  const texts = { wpassword: LoginFailed, connectfail: CommsFailed };
  const back = () => whatNext('changeCredentials');
  const login = doManualLogin(host, username, password, (reason) => {
    if (reason === 'error') whatNext('error');
    else if (reason === 'declined') back();
    else DialogUtils.showToast(texts[reason], LoginError, { onClose: back });
  });
  void login.finally(offerWayBack());
}

/** Logs in with what was typed, and with nothing else. */
export function doManualLogin(
  server: string,
  user: string,
  password: string,
  onFailure: (reason: ManualLoginFailure) => void,
): Promise<void> {
  // A password that was refused before may be valid by now, so it is sent again.
  SETTINGS.validatePassword(password, 3, user);
  dropConfig();
  return attemptLogin(
    { server: hostIn(server), user, password },
    {
      goOn: confirmAndComplete,
      onRefused: () => onFailure('wpassword'),
      onUnreachable: () => onFailure('connectfail'),
      onDeclined: () => onFailure('declined'),
      onFailed: () => onFailure('error'),
    },
  );
}

/** Asks before the login if the page was opened from the settings: the user may only want to check the credentials. */
async function confirmAndComplete(credentials: Credentials, signal: AbortSignal): Promise<void> {
  if (viewState.init.changeCredentials && !SETTINGS.isWZAuthEnable() && !(await wantsToLogIn())) {
    endLogin();
    whatNext('changeCredentials');
  }
  signal.throwIfAborted();
  return completeLogin(credentials, signal);
}

function wantsToLogIn(): Promise<boolean> {
  const answer = new Deferred();
  DialogUtils.confirmationToast(Locale.S.AskIfLogin, Locale.S.TestConnSucc, answer);
  return answer.promise.then(
    () => true,
    () => false,
  );
}

/** People type a host with blanks around it, or paste a whole address. */
export function hostIn(text: string): string {
  const [address = ''] = text.trim().split(/\s/);
  return address.replace(/^https?:\/\/|[/?#].*$/gi, '');
}

/** Removes the server from "ann@uc.test". With the server twice in it, or first, it is a name of another kind. */
export function withoutServer(user: string, server: string): string {
  const suffix = `@${server}`;
  const at = user.toLowerCase().indexOf(suffix.toLowerCase());
  const isSuffix = at > 0 && at + suffix.length === user.length;
  return server && isSuffix && !SETTINGS.isWZAuthEnable() ? user.slice(0, at) : user;
}
