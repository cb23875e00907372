export const RETURN_KEY = 13;

/** Presses a dialog's default button, wherever the focus is. The latest dialog to ask has the key. */
let binding: { owner: object; listening: AbortController } | undefined;

export function bindKey(owner: object, keyCode: number, press: (event: KeyboardEvent) => void): void {
  binding?.listening.abort();
  const listening = new AbortController();
  binding = { owner, listening };
  const onKey = (event: KeyboardEvent) => {
    if (event.keyCode !== keyCode || event.isComposing || event.defaultPrevented || hasOwnUse(event.target))
      return;
    // The browser would press the focused button as well.
    event.preventDefault();
    press(event);
  };
  document.body.addEventListener('keydown', onKey, { signal: listening.signal });
}

/** Without an owner, whoever has it. */
export function releaseKey(owner?: object): void {
  if (owner && binding?.owner !== owner) return;
  binding?.listening.abort();
  binding = undefined;
}

/** The key means something to the focused element itself: another button, a row of a list, a text of many lines. */
function hasOwnUse(target: EventTarget | null): boolean {
  return (
    target instanceof Element &&
    target.matches('button, a, select, textarea, [role="option"], [contenteditable]')
  );
}
