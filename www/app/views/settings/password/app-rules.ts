import type { TextKey } from '../../../core/locale.ts';

/** Patterns by the minimum length. Servers with that length also require these, without saying so. */
const patterns: Partial<Record<number, RegExp>> = {
  6: /^.{6,20}$/,
  7: /^.{7,20}$/,
  8: /^(?=.*[a-z])(?=.*[A-Z])(?=.*\d)(?=.*[@$!%*?&])[A-Za-z\d@$!%*?&À-ÖØ-öø-ÿ]{8,20}$/,
};

interface PasswordEntries {
  /** The present password; empty when a token stands in for it. */
  current: string;
  password: string;
  /** The password that the app logs in with. Without it, only the server can check the present one. */
  stored?: string;
  minimum?: number;
}

/** Why a new password can't be accepted, without asking the server. */
export function objectionTo({
  current,
  password,
  stored,
  minimum = 0,
}: PasswordEntries): TextKey | undefined {
  if (stored && current !== stored) return 'IncorrectCurrValMsg';
  if (password === current) return 'NewValSameAsOld';
  return patterns[minimum]?.test(password) === false ? 'ERROR_PASSWORD_REQUIREMENTS' : undefined;
}

/** Not empty, and without white space at either end. */
export const isTidy = (text: string): boolean => text !== '' && text === text.trim();
