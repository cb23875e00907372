import { build } from '../../core/build.ts';
import { handleEvent } from '../../core/dom/events.ts';
import type { View } from '../../core/view/view.ts';

const editable = 'input, textarea, [contenteditable]:not([contenteditable="false"])';

/** What is copied goes as plain text, and only fields have the browser's own menu. */
export function guardText({ container, signal }: View): void {
  const isField = ({ target }: Event) => target instanceof Element && target.closest(editable) !== null;
  if (!build.debug) {
    handleEvent(container, 'contextmenu', (event) => !isField(event) && event.preventDefault(), { signal });
  }
  const copy = (event: ClipboardEvent) => {
    const text = getSelection()?.toString();
    if (!text || !event.clipboardData || isField(event)) return;
    event.clipboardData.setData('text/plain', text);
    event.preventDefault();
  };
  handleEvent(document, 'copy', copy, { signal });
}
