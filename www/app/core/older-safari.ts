/** Adds what Safari has only from 17.4 on. */
export function completeOlderSafari(): void {
  AbortSignal.any ??= (signals) => {
    const joint = new AbortController();
    for (const signal of signals) {
      const end = () => joint.abort(signal.reason);
      if (signal.aborted) end();
      else signal.addEventListener('abort', end, { signal: joint.signal });
    }
    return joint.signal;
  };
  // With `visibilityProperty`, which everybody here asks for.
  Element.prototype.checkVisibility ??= function () {
    return this.getClientRects().length > 0 && getComputedStyle(this).visibility === 'visible';
  };
}
