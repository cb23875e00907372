/**
 * Whether the key belongs to an input method, such as Enter to choose a word. Safari ends the composition before that
 * Enter, so only its key code tells.
 */
export const isComposing = (event: KeyboardEvent): boolean => event.isComposing || event.keyCode === 229;
