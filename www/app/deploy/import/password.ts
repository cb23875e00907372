import { Locale } from '../../core/locale.ts';
import { LOG } from '../../core/log.ts';
import { SETTINGS } from '../../server/settings/index.ts';
import { DialogUtils } from '../../widgets/dialogs/dialog-utils.ts';
import { askView, onPage } from '../view-state.ts';
import { whatNext } from '../what-next.ts';
import { renamed, type Login } from './credentials.ts';
import { abortImport, armImportTimeout, cancelImportTimeout } from './run.ts';

/** Takes what is typed on the password page, while an import waits for that. */
let waiting: ((user: string, password: string) => void) | undefined;

/** Has the user type the password, and perhaps another name. Rejects when the signal ends the import. */
export function askForPassword(credentials: Login, wasRefused: boolean, signal: AbortSignal): Promise<Login> {
  LOG.i('deployu', `importUser() the password is ${wasRefused ? 'wrong' : 'missing'}: asking the user`);
  cancelImportTimeout();
  const { host: server, username: user } = credentials;
  askView({ message: 'showAccount', server, user, needsPassword: true });
  showUser(user);
  askView({ message: 'updateControlValue', controlName: 'passwordValue', value: '' });
  whatNext('password');
  if (wasRefused) onPage(tellRefusal);

  return new Promise((resolve, reject) => {
    const leave = () => {
      waiting = undefined;
      signal.removeEventListener('abort', giveUp);
      showUser('');
    };
    const giveUp = () => {
      leave();
      reject(signal.reason);
    };
    signal.addEventListener('abort', giveUp);
    waiting = (user, password) => {
      leave();
      armImportTimeout();
      const answer = { ...renamed(credentials, user.trim()), password };
      // A password that was refused before may be right by now: it is sent again.
      SETTINGS.validatePassword(password, 3, answer.login);
      resolve(answer);
    };
  });
}

/** Hands over what was typed to an import that waits for it. Answers whether one did. */
export function answerPassword(user: string, password: string): boolean {
  if (!waiting) return false;
  if (password) waiting(user, password);
  else abortImport(true);
  return true;
}

function showUser(name: string): void {
  askView({ message: 'updateControlValue', controlName: 'passwordUser', value: name });
  askView({ message: 'setControlVisibility', controlName: 'passwordUser', visible: Boolean(name) });
}

function tellRefusal(): void {
  const focus = () => askView({ message: 'setFocus', controlName: 'passwordValue' });
  DialogUtils.showToast(Locale.S.LoginFailed, Locale.S.LoginError, { onClose: focus });
}
