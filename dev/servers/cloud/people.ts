import type { Grant, Role } from './tokens.ts';

export interface Person {
  /** A GUID in lower case. */
  userId: string;
  accountId: string;
  loginId: string;
  /** Missing where the company's own server checks it. */
  password?: string;
  email: string;
  firstName: string;
  lastName: string;
  phone?: string;
  mobile?: string;
  extension?: string;
  role?: Role;
  /** Refused everywhere but where an administrator lets them in again. */
  isLocked?: boolean;
}

/** Somebody outside the company whom its directory lists. */
export interface Contact {
  contactId: string;
  name: string;
  email?: string;
}

export const grantFor = ({ userId, accountId, role = 'USER' }: Person): Grant => ({
  userId,
  accountId,
  role,
});

/** Those whom a login name, a user id or an e-mail address can mean. */
export const findPeople = (people: Person[], name: string): Person[] =>
  people.filter(({ userId, loginId, email }) => [userId, loginId, email].includes(name));
