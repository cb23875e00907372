/** A text's number. It is the same in every version, or a notice from before an update could not be cleared. */
export function hashStr(text: string): number {
  let hash = 0;
  for (let at = 0; at < text.length; at++) hash = (hash * 31 + text.charCodeAt(at)) | 0;
  return hash;
}
