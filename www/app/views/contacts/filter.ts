/** What the contacts page looks for, and whether the header's search said so. */
export interface Filter {
  readonly text: string;
  readonly isFromHeader: boolean;
}

/**
 * The filter after somebody has typed. An emptied header takes back only what came from it, unless it is a `reset`:
 * the page's own box keeps its text.
 */
export function changeFilter(filter: Filter, typed: Filter, reset = false): Filter {
  if (typed.text === filter.text) return filter;
  const counts = typed.text !== '' || filter.isFromHeader || !typed.isFromHeader || reset;
  return counts ? typed : filter;
}
