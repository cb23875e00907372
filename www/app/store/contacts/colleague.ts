/** Whether the contact is in the company's directory, and neither personal nor from another company's. */
export function isColleague({
  _isPersonal,
  isExternal,
}: {
  _isPersonal?: boolean;
  isExternal?: boolean;
}): boolean {
  return !_isPersonal && !isExternal;
}
