/** Files that the app knows by name only, to hand them to an upload. A new one takes the place of its like. */
export const files = new Map<string, Blob>();

/** Puts a file among the user's downloads. */
export function saveAs(content: Blob, name: string): void {
  const link = document.createElement('a');
  link.href = URL.createObjectURL(content);
  link.download = name;
  link.click();
  // The browser reads the content after the click, in its own time.
  setTimeout(() => URL.revokeObjectURL(link.href), 60_000);
}
