/** In characters. A name of thousands would stop the page while the call rings. */
const LONGEST = 200;

/** The name or number of somebody who calls, as far as anybody reads it. Whoever takes one in cuts it so. */
export function callerText(text: string): string {
  // Half a sign at the end would show as a box.
  return text.slice(0, LONGEST).replace(/[\ud800-\udbff]$/, '');
}
