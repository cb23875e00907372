const places = new Map<string, string | number>();

/** Notes where the user is on a page: behind which tab, or with whom. */
export function markPlace(page: string, place: string | number): void {
  places.set(page, place);
}

/** Where they have left it. The app forgets that when it starts anew. */
export function placeOn<Place extends string | number>(page: string): Place | undefined {
  return places.get(page) as Place | undefined;
}
