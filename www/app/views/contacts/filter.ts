/** What the contacts page looks for, and whether the header's search said so. */
export interface Filter {
  readonly text: string;
  readonly isFromHeader: boolean;
}

/**
 * The filter after the user has typed in the header or the page's own box. Emptying the header's search doesn't clear a
 * text from the page's box, unless it is a `reset`.
 */
export function changeFilter(filter: Filter, typed: Filter, reset = false): Filter {
  if (typed.text === filter.text) return filter;
  const counts = typed.text !== '' || filter.isFromHeader || !typed.isFromHeader || reset;
  return counts ? typed : filter;
}
