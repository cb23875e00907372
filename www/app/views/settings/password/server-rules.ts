import { Locale } from '../../../core/locale.ts';

/** What the server asks of a new password. */
export interface PasswordRules {
  minimum?: number;
  maximum?: number;
  texts?: string[];
}

/** Reads the server's answer. Servers write the names in different ways; without `restriction` they have no rules. */
export function readPasswordRules(answer: unknown): PasswordRules {
  const told = Object.entries(Object(answer)).map(([name, value]) => [name.toLowerCase(), value] as const);
  const { restriction, ...numbers } = Object.fromEntries(told);
  if (!restriction) return {};
  const [minimum, maximum, history] = ['minimumlength', 'maximumlength', 'pwdinhistory'].map((name) =>
    Number(numbers[name] ?? 0),
  );
  const isOn = (name: string) => Number(numbers[name]) === 1;
  const { MinMaxLengthStart, MinMaxLengthEnd, PwdHistoryStart, PwdHistoryEnd, PwdHistoryOne } = Locale.S;
  const { RestrictUpperLowerDigit, RestrictSimpleContainWord, RestrictOldPasswordLogin } = Locale.S;
  const length = [minimum, maximum].filter(Boolean).join(' - ');
  return {
    ...(minimum && { minimum }),
    ...(maximum && { maximum }),
    texts: [
      minimum && MinMaxLengthStart + length + MinMaxLengthEnd,
      isOn('mustcontainupperlowerdigitsymbol') && RestrictUpperLowerDigit,
      isOn('mustnotbetoosimpleorcontainword') && RestrictSimpleContainWord,
      isOn('mustnotcontainoldpasswordorlogin') && RestrictOldPasswordLogin,
      history && (history === 1 ? PwdHistoryOne : PwdHistoryStart + history + PwdHistoryEnd),
    ].filter((text) => typeof text === 'string'),
  };
}
