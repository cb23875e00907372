/** Operations that a browser has nothing to do for, with what they answer at once. */
export function idle<Name extends string, Answer>(
  answer: Answer,
  ...names: Name[]
): Record<Name, () => Answer> {
  return Object.fromEntries(names.map((name) => [name, () => answer])) as Record<Name, () => Answer>;
}
