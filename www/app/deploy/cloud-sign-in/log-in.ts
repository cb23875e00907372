import { build } from '../../core/build.ts';
import { post } from '../../core/bus.ts';
import { kivo } from '../../core/kivo.ts';
import { getPersistState } from '../../server/settings/sign-in-state.ts';
import { DATASTORE } from '../../store/datastore.ts';
import { DEPLOYU } from '../deployu.ts';
import type { CloudToken } from './token.ts';

/** What was typed on the manual-login page. If that leads to the platform's sign-in, the login goes on with it. */
let manual = { server: '', user: '', isOn: false };

export function setManualServer(server: string): void {
  manual.server = server;
}
export function setManualUser(user: string): void {
  manual.user = user;
}
export function setManualLogin(isOn: boolean): void {
  manual.isOn = isOn;
}
export function forgetManualLogin(): void {
  manual = { server: '', user: '', isOn: false };
}

/** Logs in with a token, which serves as the account's password at the client service server. */
export function logInWith({ access_token }: CloudToken): void {
  if (build.browser) {
    const [un = '', sn = ''] = [getPersistState('__wzun_'), getPersistState('__wzsn_')];
    post('wzlogin', { un, sn, at: access_token });
  } else if (!DATASTORE) {
    // Too early in the start to log in. The next start uses the token.
    kivo.app.restart();
  } else if (manual.isOn) {
    manual.isOn = false;
    DEPLOYU.applyManualLogin(manual.server, manual.user, access_token);
  } else {
    DEPLOYU.doLogin(null, null, access_token);
  }
}
