import { addressKey, isSameAddress } from '../core/text/names.ts';
import { getUserLogin } from '../server/user/identity.ts';
import { CONTACTS } from '../store/contacts/index.ts';
import type { ContactLite } from '../store/contacts/types.ts';

/** Logins, contacts, or logins joined by commas. */
export type People =
  string | readonly (string | { readonly login?: string; readonly ferrunGuid?: string } | null | undefined)[];

export function ownLogin(): string {
  return getUserLogin() ?? '';
}

/** The login as the app writes it. The server may do so in another case. */
export function loginAs(login: string): string {
  return isSameAddress(login, ownLogin()) ? ownLogin() : (CONTACTS.getContactByLogin(login)?.login ?? login);
}

/** The logins of these people, each once, as the app writes them, and sorted as text. */
export function loginsOf(people: People): string[] {
  const list = typeof people === 'string' ? people.split(',') : people;
  const logins = list.flatMap((person) => (typeof person === 'string' ? person : person?.login) || []);
  return [...new Map(logins.map((login) => [addressKey(login), loginAs(login)])).values()].sort();
}

/** Stored lists may name people as the server did before the directory was there. */
export const isAmong = (logins: readonly string[], login: string): boolean =>
  logins.some((one) => isSameAddress(one, login));

export function addParticipantToParticipantList(list: People, login?: string): string[] {
  return loginsOf([...loginsOf(list), login]);
}

export function removeParticipantFromParticipantList(list: People, login: string): string[] {
  return loginsOf(list).filter((other) => !isSameAddress(other, login));
}

export const withUser = (people: People): string[] => addParticipantToParticipantList(people, ownLogin());
export const withoutUser = (people: People): string[] =>
  removeParticipantFromParticipantList(people, ownLogin());

/** Equal for the same people, whether or not the user is named among them. */
export function getParticipantsString(people: People): string {
  return withUser(people).join(', ');
}

/** The contacts behind these logins. With `keep`, people whom the directory doesn't know stay in the list as logins. */
export function getContactsFromParticipants(logins: readonly string[]): ContactLite[];
export function getContactsFromParticipants(logins: readonly string[], keep: true): (ContactLite | string)[];
export function getContactsFromParticipants(logins: readonly string[], keep = false) {
  return logins.flatMap((login) => CONTACTS.getContactByLogin(login) ?? (keep ? login : []));
}

/** First and last name, else the login. */
export function nameOfLogin(login: string): string {
  const contact = CONTACTS.getContactByLogin(login);
  return (contact && `${contact.firstName} ${contact.lastName}`.trim()) || login;
}
