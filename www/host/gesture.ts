/** Browsers allow some things only while the user is doing something: sounds, pickers, questions. */
export function atNextGesture(run: () => void): void {
  const done = new AbortController();
  for (const gesture of ['pointerup', 'keydown']) {
    window.addEventListener(
      gesture,
      () => {
        done.abort();
        run();
      },
      { capture: true, signal: done.signal },
    );
  }
}
