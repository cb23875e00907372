/**
 * Opens an address in a tab of its own. A link does it: where a script opens a mail, Firefox hands that to the mail
 * program, and leaves the user before the empty tab.
 */
export function openTab(address: string): void {
  const link = document.createElement('a');
  link.href = address;
  link.target = '_blank';
  link.rel = 'noopener noreferrer';
  link.click();
}
