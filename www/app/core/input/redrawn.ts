/** Elements that are pressed as a whole. If the pressed one is gone, no click follows. */
const WHOLES = 'a, button, label, .tappable, [role], [tabindex], dialog, [popover]';

let press: AbortController | undefined;

/** Call this when the browser has sent its click, or when the next press begins. */
export function endPress(): void {
  press?.abort();
}

/**
 * Browsers send no click if the pressed element was redrawn or moved under the mouse. In WebKit, a change of its text
 * is enough. This sends the missing click.
 */
export function keepClick(down: MouseEvent): void {
  endPress();
  if (down.button !== 0) return;
  press = new AbortController();
  const { signal } = press;
  const path = down.composedPath() as Element[];
  let isRedrawn = false;
  const changes = new MutationObserver((records) => {
    isRedrawn ||= records.some(({ target, removedNodes }) =>
      Array.from(removedNodes).some((node) => target === path[0] || path.includes(node as Element)),
    );
  });
  changes.observe(document, { childList: true, subtree: true });
  signal.addEventListener('abort', () => changes.disconnect());

  // A press on a scroll bar is no click, even if scrolling adds or removes rows.
  const scroll = ({ target }: Event) => target === path[0] && endPress();
  addEventListener('scroll', scroll, { signal, capture: true });
  // On a Mac, Ctrl and a click with the first button open the context menu.
  addEventListener('contextmenu', endPress, { signal, capture: true });
  const release = ({ target }: MouseEvent) => {
    if (signal.aborted) return;
    endPress();
    const pressed = path.find((element) => element.isConnected || element.matches(WHOLES))!;
    const isThere = pressed.isConnected && pressed.contains(target as Element);
    if (isRedrawn && isThere && !pressed.closest(':disabled'))
      pressed.dispatchEvent(new MouseEvent('click', down));
  };
  // Deferred, as the browser's own click comes right after this event.
  addEventListener('mouseup', (up) => setTimeout(release, 0, up), { signal, capture: true });
}
