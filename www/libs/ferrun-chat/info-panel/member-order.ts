/** Sorts users by name, whatever its case; those without a name come last. Equals keep their order. */
export function sortedByName(userIds: readonly string[], names: ReadonlyMap<string, string>): string[] {
  const keyed = userIds.map((userId) => ({ userId, key: names.get(userId)?.toLowerCase() ?? '' }));
  return keyed.sort((a, b) => compare(a.key, b.key)).map(({ userId }) => userId);
}

function compare(a: string, b: string): number {
  if (a === b) return 0;
  if (!a || !b) return a ? -1 : 1;
  return a < b ? -1 : 1;
}
