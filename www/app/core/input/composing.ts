/**
 * The key belongs to an input method, in which it chooses a word. Safari ends that before its Enter, which only the
 * key's number tells apart.
 */
export const isComposing = (event: KeyboardEvent): boolean => event.isComposing || event.keyCode === 229;
