import { memoize } from 'es-toolkit';

interface Call {
  type: string;
  contactId?: string;
  phoneNumber: string;
}

interface Counted<Each> {
  call: Each;
  aggregate: number;
}

/**
 * Counts the calls in one pass: the first ones that match, each standing for all later ones of its kind with the same
 * party.
 */
export function countCalls<Each extends Call>(
  calls: readonly Each[],
  matches: (call: Each) => boolean,
  most: number,
): Counted<Each>[] {
  const rows: Counted<Each>[] = [];
  // Faster than one map with combined keys, which would have to be built for thousands of calls.
  const rowsOfKind = memoize((_type: string) => ({
    byContact: new Map<string, Counted<Each>>(),
    byNumber: new Map<string, Counted<Each>>(),
  }));
  for (const call of calls) {
    const { type, contactId, phoneNumber } = call;
    const { byContact, byNumber } = rowsOfKind(type);
    const row = (contactId && byContact.get(contactId)) || byNumber.get(phoneNumber);
    if (row) row.aggregate++;
    else if (rows.length < most && matches(call)) {
      const first = { call, aggregate: 1 };
      rows.push(first);
      if (contactId) byContact.set(contactId, first);
      else byNumber.set(phoneNumber, first);
    }
  }
  return rows;
}
