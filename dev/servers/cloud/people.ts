import type { Grant, Role } from './tokens.ts';

export interface Person {
  /** A GUID in lower case. */
  userId: string;
  /** By which the company's own server knows the user. Missing if it is the same one. */
  uniqueUserId?: string;
  accountId: string;
  loginId: string;
  /** Missing if the company's own server checks it. */
  password?: string;
  email: string;
  firstName: string;
  lastName: string;
  phone?: string;
  mobile?: string;
  extension?: string;
  role?: Role;
  /** Whether the user is refused everywhere, except where an administrator can admit them again. */
  isLocked?: boolean;
}

/** Somebody outside the company who is listed in its directory. */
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

/** The people with this login name, user id or e-mail address. */
export const findPeople = (people: Person[], name: string): Person[] =>
  people.filter(({ userId, loginId, email }) => [userId, loginId, email].includes(name));
