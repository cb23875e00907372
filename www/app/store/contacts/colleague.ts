/** The server knows neither the user's personal contacts nor those of other directories. */
export function isColleague({
  _isPersonal,
  isExternal,
}: {
  _isPersonal?: boolean;
  isExternal?: boolean;
}): boolean {
  return !_isPersonal && !isExternal;
}
