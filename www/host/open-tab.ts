/**
 * Opens an address in a new tab. By a link, as Firefox passes a mail address that a script opens to the mail
 * program and leaves the user in an empty tab.
 */
export function openTab(address: string): void {
  const link = document.createElement('a');
  link.href = address;
  link.target = '_blank';
  link.rel = 'noopener noreferrer';
  link.click();
}
