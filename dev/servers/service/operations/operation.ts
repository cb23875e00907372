import type { Account } from '../../company/account.ts';
import type { Company } from '../../company/company.ts';
import type { Person } from '../../company/people.ts';

/** Who asks, and by which address they reached the server. */
export interface Context {
  company: Company;
  person: Person;
  account: Account;
  origin: string;
}

/** The `req` of a servlet request. What an operation can't read fails the request. */
// oxlint-disable-next-line typescript/no-explicit-any
export type Req = Record<string, any>;

/** What a servlet method does; what it gives is the reply's `result`. */
type Operation = (context: Context, req: Req) => unknown;
export type Operations = Record<string, Operation>;

/** A refusal that reaches the client as `apperror`. */
export class AppError extends Error {
  readonly code: string;

  constructor(code: string, message = '') {
    super(message);
    this.code = code;
  }
}

/** The entry with this id, which must be there. */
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
