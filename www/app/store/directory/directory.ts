import { Deferred } from '../../core/deferred.ts';
import { checkHasResult } from '../../server/errors.ts';
import { ContactCache } from '../contacts/cache.ts';
import { readContacts } from '../contacts/record.ts';
import type { ContactFull, ContactLite } from '../contacts/types.ts';
import { DATASTORE } from '../datastore.ts';

let corporateCache: ContactCache | undefined;
let personalCache: ContactCache | undefined;

/** The company's people. */
export function corporate(): ContactCache {
  return (corporateCache ??= new ContactCache('contactsmodel'));
}

/** The people in the device's address book. */
export function personal(): ContactCache {
  return (personalCache ??= new ContactCache('devcontacts'));
}

/** Settles once the stored directory is in memory or, if it can't be read, the server's. */
export const fullyLoadDefer = new Deferred();

interface Taken {
  contacts: ContactLite[];
  /** Settles when the contacts are stored, or can't be. */
  stored: Promise<void>;
}

let failedWrites = 0;

/** The number of failed writes. Their contacts are in memory, but will be missing after a restart. */
export function countFailedWrites(): number {
  return failedWrites;
}

/** The contacts of a server's answer. */
export function contactsOf(answer: unknown): ContactFull[] {
  return readContacts(checkHasResult<{ contact?: unknown }>(answer).contact);
}

/** Takes contacts into the directory and stores them. With `quiet`, the caller tells the bus of new ones. */
export function takeIn(full: readonly ContactFull[], quiet?: boolean): Taken {
  const contacts = corporate().updateMulti(full, quiet);
  const stored = DATASTORE.updateContacts(full, contacts).catch(() => void failedWrites++);
  return { contacts, stored };
}
