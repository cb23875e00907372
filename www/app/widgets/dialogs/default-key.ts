import { isComposing } from '../../core/input/composing.ts';
import { newestDialog } from '../../core/input/focus.ts';

export const RETURN_KEY = 13;

/** Presses a dialog's default button, wherever the focus is, while no other dialog lies over it. */
export function bindKey(dialog: HTMLElement, keyCode: number, press: () => void, signal: AbortSignal): void {
  const onKey = (event: KeyboardEvent) => {
    // A key that is held would answer one dialog after the other, unread.
    if (event.keyCode !== keyCode || event.repeat || isComposing(event) || event.defaultPrevented) return;
    const inFront = (event.target as Element).closest('dialog') ?? newestDialog();
    if (inFront !== dialog || hasOwnUse(event.target)) return;
    // The browser would press the focused button as well.
    event.preventDefault();
    press();
  };
  document.body.addEventListener('keydown', onKey, { signal });
}

/** Whether the focused element itself uses the key: another button, a row of a list, a text of many lines. */
function hasOwnUse(target: EventTarget | null): boolean {
  return (
    target instanceof Element &&
    target.matches('button, a, select, textarea, [role="option"], [contenteditable]')
  );
}
