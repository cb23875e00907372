/**
 * Browsers allow some things only while the user is doing something: sounds, pickers, questions. To them the Escape key
 * does nothing.
 */
export function atNextGesture(run: () => void): void {
  const done = new AbortController();
  for (const gesture of ['pointerup', 'keydown']) {
    window.addEventListener(
      gesture,
      () => {
        if (!navigator.userActivation.isActive) return;
        done.abort();
        run();
      },
      { capture: true, signal: done.signal },
    );
  }
}
