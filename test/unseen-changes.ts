/**
 * Runs in the page. The app ignores presses where something has just changed, as nobody can have seen it yet. Test
 * tools press at once unless a button is disabled: so it looks disabled to them.
 */
export function disableWhatChanges(): void {
  const look = (records: MutationRecord[]) => {
    for (const record of records) {
      const element = record.target as HTMLElement;
      element.ariaDisabled = 'changed' in element.dataset ? 'true' : null;
    }
  };
  new MutationObserver(look).observe(document, { subtree: true, attributeFilter: ['data-changed'] });
}
