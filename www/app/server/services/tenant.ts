import { USER } from '../user/index.ts';

/** The company's name on a server that has several; empty before the account is known. */
export function tenant(): string {
  return USER.account.tenant ?? '';
}
