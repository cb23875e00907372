import { ce } from '../../../core/dom/elements.ts';
import { Locale, type TextKey } from '../../../core/locale.ts';
import { LOG } from '../../../core/log.ts';
import { format } from '../../../core/namespace.ts';
import { ERROR_TYPE, isServerError } from '../../../server/errors.ts';
import { SETTINGS } from '../../../server/settings/index.ts';
import { DialogUtils } from '../../../widgets/dialog-utils.ts';
import type { deployuInputField } from '../input-field.ts';
import { LoginForm } from './form.ts';
import type { LoginLink } from './link.ts';
import { readPasswordRules, type PasswordRules } from './password-rules.ts';

/** By the codes with which the server refuses a new password. */
const refusals: Partial<Record<string, TextKey>> = {
  IDS_PASSWORD_CHANGE_DISABLED: 'ERROR_IDS_PASSWORD_CHANGE_DISABLED',
  INVALID_PASSWORD_IN_HISTORY: 'ERROR_PASSWORD_IN_HISTORY',
  PASSWORD_TOO_SHORT: 'ERROR_PASSWORD_TOO_SHORT_LONG',
  PASSWORD_TOO_LONG: 'ERROR_PASSWORD_TOO_SHORT_LONG',
  PASSWORD_NOT_SET: 'ERROR_PASSWORD_REQUIREMENTS',
  GENERIC: 'ERROR_PASSWORD_REQUIREMENTS',
  INVALID_PASSWORD_CONTAINS_DICTIONARY_WORD: 'ERROR_PASSWORD_DICTIONARY_WORD',
};

/** Where a link from a mail leads: its token stands in for the password that was forgotten. */
export class NewPasswordForm extends LoginForm {
  /** What the link should have named, and asks for where it did not. */
  private readonly user: deployuInputField;
  private readonly token: deployuInputField;
  private readonly enterprise: deployuInputField;
  private readonly password: deployuInputField;
  private readonly confirmation: deployuInputField;
  private readonly onDone: (user: string, password: string) => void;
  private rules: PasswordRules = {};

  constructor(
    container: HTMLElement,
    link: LoginLink,
    onDone: (user: string, password: string) => void,
    onCancel: () => void,
  ) {
    const { ChangePassword, EnterEmailLoginId, ResetCode, EnterpriseID, NewPass, ConfirmNewPass, Save } =
      Locale.S;
    super(container, ChangePassword);
    this.onDone = onDone;
    const addKnown = (label: string, name: string, autocomplete: AutoFill, value: string) => {
      const field = this.addField(label, name, autocomplete);
      field.setValue(value);
      field.container.hidden = Boolean(value);
      return field;
    };
    this.user = addKnown(EnterEmailLoginId, 'username', 'username', link.user);
    this.token = addKnown(ResetCode, 'token', 'one-time-code', link.token);
    this.enterprise = addKnown(EnterpriseID, 'enterprise', 'off', link.enterprise);
    this.password = this.addField(NewPass, 'password', 'new-password', 'password');
    this.confirmation = this.addField(ConfirmNewPass, 'confirmation', 'new-password', 'password');
    const list = ce('ul', 'gate-rules', '', this.element);
    this.addButtons(Save, onCancel);
    this.refresh();
    void this.showRules(list);
  }

  focus(): void {
    this.password.focus();
  }

  protected override refresh(): void {
    const { value } = this.password.input;
    const { minimum = 1, maximum = Infinity } = this.rules;
    const isFit = value.length >= minimum && value.length <= maximum && value === value.trim();
    const confirmed = this.confirmation.getValue();
    const isSame = confirmed === value;
    // Nobody is told off while typing.
    const isTyping = document.activeElement === this.password.input;
    this.password.setInvalid(Boolean(value) && !isFit && !isTyping);
    this.confirmation.setInvalid(!value.startsWith(confirmed));
    const isNamed = [this.user, this.token, this.enterprise].every((field) => field.getValue().trim());
    this.main.enable(isNamed && isFit && isSame);
  }

  protected override submit(): void {
    void this.save();
  }

  private async save(): Promise<void> {
    const [user, token, enterprise] = [this.user, this.token, this.enterprise].map((field) =>
      field.getValue().trim(),
    ) as [string, string, string];
    const password = this.password.getValue();
    this.setWaiting(true);
    try {
      await SETTINGS.resetPassword(password, user, token, enterprise);
    } catch (failure) {
      this.setWaiting(false);
      this.password.focus();
      return this.explain(failure);
    }
    DialogUtils.autoDismissToast(Locale.S.PasswordChngdSuccess);
    this.onDone(user, password);
  }

  private async showRules(list: HTMLElement): Promise<void> {
    const [user, token] = [this.user.getValue(), this.token.getValue()];
    if (!user || !token) return;
    try {
      this.rules = readPasswordRules(await SETTINGS.getPasswordStrengthDetails(user, token));
    } catch (error) {
      return LOG.w('settings', `The server tells no rules for passwords: ${error}`);
    }
    for (const text of this.rules.texts ?? []) ce('li', '', text, list);
    this.refresh();
  }

  private explain(failure: unknown): void {
    const { DravixError, ERROR_GENERIC_CHANGE_PASSWORD, ERROR_PASSWORD_NO_SERVER } = Locale.S;
    const { errorType, data } = isServerError(failure) ? failure : {};
    const { apperror, status } = Object(data) as { apperror?: { code?: string }; status?: number };
    const key = refusals[apperror?.code ?? ''];
    const { minimum = '', maximum = '' } = this.rules;
    const isAnswered = errorType === ERROR_TYPE.ERROR_RESPONSE || Boolean(status);
    const other = isAnswered ? ERROR_GENERIC_CHANGE_PASSWORD : ERROR_PASSWORD_NO_SERVER;
    DialogUtils.showToast(key ? format(Locale.S[key], minimum, maximum) : other, DravixError);
  }
}
