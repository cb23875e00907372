/** The field in which the user may be typing. What ends by itself must not take the focus from there. */
export function focusedField(): Element | undefined {
  const { activeElement } = document;
  return activeElement?.matches('input, textarea, [contenteditable=true]') ? activeElement : undefined;
}
