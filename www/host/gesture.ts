/**
 * Runs a function at the user's next key or press. Browsers allow sounds, pickers and questions only then. The
 * Escape key doesn't count for them.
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
