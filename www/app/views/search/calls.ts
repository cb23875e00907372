interface Call {
  type: string;
  contactId?: string;
  phoneNumber: string;
}

/** In one pass: the first calls that match, each standing for all later ones of its kind with the same party. */
export function countCalls<Each extends Call>(
  calls: readonly Each[],
  matches: (call: Each) => boolean,
  most: number,
): { call: Each; aggregate: number }[] {
  const rows = new Map<string, { call: Each; aggregate: number }>();
  for (const call of calls) {
    const byNumber = `${call.type} number ${call.phoneNumber}`;
    const key = call.contactId ? `${call.type} contact ${call.contactId}` : byNumber;
    const row = rows.get(key) ?? rows.get(byNumber);
    if (row) row.aggregate++;
    else if (rows.size < most && matches(call)) rows.set(key, { call, aggregate: 1 });
  }
  return [...rows.values()];
}
