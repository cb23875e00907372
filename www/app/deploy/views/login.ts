import { templates } from '../../../templates/templates.g.ts';
import { build } from '../../core/build.ts';
import { ce } from '../../core/elements.ts';
import { handleEvent } from '../../core/events.ts';
import { Locale } from '../../core/locale.ts';
import { addSpinner } from '../../core/spinners.ts';
import { ViewUtils } from '../../core/view-utils.ts';
import type { JSView } from '../../core/view.ts';
import { SETTINGS } from '../../server/settings/index.ts';
import { buttonTable } from '../../views/widgets/button.ts';
import { DialogUtils } from '../../views/widgets/dialog-utils.ts';
import { DEPLOYU } from '../deployu.ts';
import { deployuInputField } from './inputField.ts';

type OnFailure = (reason: string) => void;
type AutoFill = 'username' | 'current-password';

export interface LoginInit {
  doLogin(server: string, user: string, password: string, onFailure: OnFailure): void;
}

/** The browser's way in: first the name, then, if the user has one on this server, the password. */
export function viewlogin(view: JSView, { doLogin }: LoginInit): void {
  const frame = ViewUtils.initElement(view.container, templates.login);
  const { EnterEmailLoginId, Password, NextWithArrow, Login, Connecting } = Locale.S;
  const addField = (label: string, name: string, autocomplete: AutoFill) => {
    const field = new deployuInputField(frame.form, label, name === 'password' ? name : 'text');
    Object.assign(field.input, { name, autocomplete });
    handleEvent(field.input, 'input', refresh);
    field.onReturn = () => main.onClick();
    return field;
  };
  const user = addField(EnterEmailLoginId, 'username', 'username');
  const password = addField(Password, 'password', 'current-password');
  const main = new buttonTable(1, frame.form).addButton('', null, goOn, undefined, true);
  addSpinner(frame.wait);
  ce('p', 'gate-hint', Connecting, frame.wait);

  /** The last name that turned out to have a password here. */
  let passwordUser = '';
  const typedUser = () => user.getValue().trim().toLowerCase();
  const hasPassword = () => passwordUser !== '' && typedUser() === passwordUser;

  function refresh(): void {
    password.container.hidden = !hasPassword();
    main.set(hasPassword() ? Login : NextWithArrow);
    main.enable(Boolean(hasPassword() ? password.getValue() : typedUser()));
  }

  function goOn(): void {
    if (hasPassword()) {
      setWaiting(true);
      doLogin(location.host, typedUser(), password.getValue(), onFailure);
      return;
    }
    const name = typedUser();
    main.enable(false);
    void DEPLOYU.checkManualWZLogin(location.host, name, () => askPassword(name));
  }

  function askPassword(name: string): void {
    passwordUser = name;
    refresh();
    (hasPassword() ? password : user).input.select();
  }

  function setWaiting(isWaiting: boolean): void {
    frame.form.hidden = isWaiting;
    frame.wait.hidden = !isWaiting;
  }

  function onFailure(reason: string): void {
    if (view.viewRemoved) return;
    if (reason === 'wpassword') password.setValue('');
    setWaiting(false);
    askPassword(passwordUser);
    const { InvalidPassword, ServerConnectFail, DeployuError } = Locale.S;
    const text = { wpassword: InvalidPassword, connectfail: ServerConnectFail }[reason];
    if (text) DialogUtils.showToast(text, DeployuError);
  }

  const known = SETTINGS.zamUser();
  const { user: name, password: secret } = build.readyAccount ?? { user: known, password: '' };
  user.setValue(name);
  password.setValue(secret);
  // Who has logged in here with a password will do so again.
  if (secret || (known && !SETTINGS.isWZAuthEnable())) passwordUser = name.toLowerCase();
  askPassword(passwordUser);
}
