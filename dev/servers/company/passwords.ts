import { randomBytes } from 'node:crypto';
import { accountOf } from './account.ts';
import type { Company } from './company.ts';
import { tenant, type Person } from './people.ts';

/** The rules for new passwords, in the texts that clients show. */
export const usualPasswordRules = {
  restriction: true,
  minimumLength: 6,
  maximumLength: 20,
  mustNotContainOldPasswordOrLogin: 1,
  pwdInHistory: 2,
};

/** Changes the password, or gives the code of the rule that it breaks. */
export function changePassword(company: Company, person: Person, password: string): string | undefined {
  const { formerPasswords, info } = accountOf(company, person);
  const { passwordRules } = company;
  if (person.provider === 'Ferrun') return 'IDS_PASSWORD_CHANGE_DISABLED';
  if (password.length < passwordRules.minimumLength) return 'PASSWORD_TOO_SHORT';
  if (password.length > passwordRules.maximumLength) return 'PASSWORD_TOO_LONG';
  if (password.toLowerCase().includes(person.login)) return 'GENERIC';
  const recent = [person.password, ...formerPasswords].slice(0, passwordRules.pwdInHistory);
  if (recent.includes(password)) return 'INVALID_PASSWORD_IN_HISTORY';
  formerPasswords.unshift(person.password);
  person.password = password;
  delete info.resetPasswordOnLogin;
  return undefined;
}

/** Sends the person a link to the page for a new password. */
export function mailReset(company: Company, person: Person, origin: string): void {
  const token = randomBytes(12).toString('hex');
  company.resets.set(token, person);
  const link = `${origin}/?user=${person.login}&ent=${tenant}&token=${token}`;
  company.mails.push({ to: person.address, subject: 'Your new password', text: link });
  company.log(`Mail to ${person.address}: ${link}`);
}
