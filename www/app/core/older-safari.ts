/** Adds features that Safari has only since 17.4. */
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
  // Works as with the option `visibilityProperty`, which all callers here set.
  Element.prototype.checkVisibility ??= function () {
    return this.getClientRects().length > 0 && getComputedStyle(this).visibility === 'visible';
  };
}
