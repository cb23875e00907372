import type { Account } from '../../company/account.ts';
import type { Company } from '../../company/company.ts';
import type { Person } from '../../company/people.ts';

/** The person who asks, and the address that they have used. */
export interface Context {
  company: Company;
  person: Person;
  account: Account;
  origin: string;
}

/** The `req` of a servlet request. If an operation can't read it and throws, the request fails. */
export type Req = Record<string, any>;

/** Handles a servlet method, and gives the `result` of the reply. */
type Operation = (context: Context, req: Req) => unknown;
export type Operations = Record<string, Operation>;

/** A refusal that the client gets as `apperror`. */
export class AppError extends Error {
  readonly code: string;

  constructor(code: string, message = '') {
    super(message);
    this.code = code;
  }
}

/** The record as clients get it, without empty fields. */
export const withoutEmpty = (record: object): object =>
  Object.fromEntries(Object.entries(record).filter(([, value]) => value !== ''));

/** A reply with lists, in which numbers and flags are texts, and a list of one is its entry. */
export const inTexts = (reply: object): unknown =>
  JSON.parse(JSON.stringify(reply), (_name, value) => {
    if (typeof value === 'number' || typeof value === 'boolean') return String(value);
    return Array.isArray(value) && value.length === 1 ? value[0] : value;
  });

/** The record with its flags as texts. */
export const flagsInTexts = (record: object): object =>
  JSON.parse(JSON.stringify(record), (_name, value) => (typeof value === 'boolean' ? String(value) : value));

/** The record with its phone numbers as numbers, where they can be that. */
export const inNumbers = (record: object): object =>
  Object.fromEntries(
    Object.entries(record).map(([name, value]) => [
      name,
      /^[1-9]\d*$/.test(String(value)) ? Number(value) : value,
    ]),
  );

/** The entry with this id. Refused if there is none. */
export function entryOf<T extends { id: number }>(list: T[], id: unknown): T {
  const entry = list.find((candidate) => candidate.id === Number(id));
  if (!entry) throw new AppError('OBJECT_NOT_FOUND', `There is no entry ${String(id)}`);
  return entry;
}

export function removeEntry<T extends { id: number }>(list: T[], id: unknown): void {
  list.splice(list.indexOf(entryOf(list, id)), 1);
}

export function nextId(list: { id: number }[]): number {
  return Math.max(0, ...list.map(({ id }) => id)) + 1;
}
