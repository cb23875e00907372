/** The records in what should be a list of them. */
export function recordsIn<T>(list: readonly T[] | null | undefined): T[] {
  return Array.isArray(list) ? list.filter((item) => item && typeof item === 'object') : [];
}
