import { memoize } from 'es-toolkit';
import type { CallLogItem } from '../../calls/history/index.ts';
import { isUnpublished } from '../../core/text/unpublished-numbers.ts';
import { comparableNumber } from '../../core/text/search.ts';
import { ContactQuery } from '../../store/contacts/query.ts';
import type { ContactLite } from '../../store/contacts/types.ts';

/** The person whom a row shows. For a call from an unpublished number, that is nobody. */
export function contactOf(call: CallLogItem): ContactLite | null {
  return call.type !== 'OUTGOING' && isUnpublished(call.phoneNumber) ? null : call.getContact();
}

/**
 * Gives a function that tells whether the text finds a call: by its contact, or without one by its number and names.
 */
export function finding(text: string): (call: CallLogItem) => boolean {
  if (!text) return () => true;
  const query = new ContactQuery(text);
  const findsContact = memoize((contact: ContactLite) => query.matches(contact, true));
  return (call) => {
    const contact = contactOf(call);
    if (contact) return findsContact(contact);
    if (call.unpublished && call.type !== 'OUTGOING') return false;
    const { phoneNumber, firstName, lastName } = call;
    const said = [phoneNumber, firstName, lastName].map(comparableNumber).join(' ');
    return query.query.every((word) => said.includes(word));
  };
}
