/**
 * Whether the key belongs to an input method, such as Enter to choose a word. Safari ends the composition before that
 * Enter, so only its key code tells. So it does on Android, whose keyboards compose every word and may leave the last
 * one open when "Send" or "Go" is pressed. Its tablets ask for desktop pages, and then only say that they run Linux.
 */
export const isComposing = (event: KeyboardEvent): boolean =>
  event.keyCode === 229 || (event.isComposing && !navigator.userAgent.includes('Linux'));
