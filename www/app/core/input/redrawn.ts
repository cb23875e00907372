/** What is pressed as a whole: when that has gone, the press was meant for nothing that is left. */
const WHOLES = 'a, button, label, .tappable, [role], [tabindex], dialog, [popover]';

let press: AbortController | undefined;

/** The browser has clicked, or the next press begins. */
export function endPress(): void {
  press?.abort();
}

/**
 * Browsers forget the click of a mouse below which the pressed element was drawn anew or moved, and Safari's engine also
 * where only its text was. For the user it is the same button: it gets its click.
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

  // A press of a scroll bar clicks nothing, though it may bring and remove rows.
  const scroll = ({ target }: Event) => target === path[0] && endPress();
  addEventListener('scroll', scroll, { signal, capture: true });
  // On a Mac, the first button opens the context menu too.
  addEventListener('contextmenu', endPress, { signal, capture: true });
  const release = ({ target }: MouseEvent) => {
    if (signal.aborted) return;
    endPress();
    const pressed = path.find((element) => element.isConnected || element.matches(WHOLES))!;
    const isThere = pressed.isConnected && pressed.contains(target as Element);
    if (isRedrawn && isThere && !pressed.closest(':disabled'))
      pressed.dispatchEvent(new MouseEvent('click', down));
  };
  // The browser's own click comes in the same turn.
  addEventListener('mouseup', (up) => setTimeout(release, 0, up), { signal, capture: true });
}
