/** Files for uploads, which the app knows only by name. A new file replaces one of the same name. */
export const files = new Map<string, Blob>();

/** Saves a file into the user's downloads. */
export function saveAs(content: Blob, name: string): void {
  const link = document.createElement('a');
  link.href = URL.createObjectURL(content);
  link.download = name;
  link.click();
  // Not at once, as the browser reads the content some time after the click.
  setTimeout(() => URL.revokeObjectURL(link.href), 60_000);
}
