/**
 * Runs in the page. The app ignores presses where something has just changed, as nobody can have seen it yet. Test
 * tools press at once unless a button is disabled: so it looks disabled to them.
 * Nothing in here has a name that a compiler would keep by a helper, which the page lacks.
 */
export function disableWhatChanges(): void {
  new MutationObserver((records) => {
    for (const record of records) {
      const element = record.target as HTMLElement;
      element.ariaDisabled = 'changed' in element.dataset ? 'true' : null;
    }
  }).observe(document, { subtree: true, attributeFilter: ['data-changed'] });
}
