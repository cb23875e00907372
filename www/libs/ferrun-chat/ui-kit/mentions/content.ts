const blocks = new Set(['DIV', 'P', 'LI', 'TR', 'BLOCKQUOTE', 'PRE', 'H1', 'H2', 'H3', 'H4', 'H5', 'H6']);

/**
 * The text of an editable element, as it is sent: a chip is its mention, an emoji picture its character, and the
 * blocks, breaks and hard blanks that browsers write while one types are line breaks and blanks.
 */
export function outgoingText(element: Node): string {
  let text = '';
  const beginLine = () => {
    if (text && !text.endsWith('\n')) text += '\n';
  };
  const read = (node: Node): void => {
    if (node instanceof Text) text += node.data.replaceAll('\u00a0', ' ');
    else if (node instanceof HTMLBRElement) text += '\n';
    else if (node instanceof HTMLImageElement) text += node.matches('.emoji') ? node.alt : '';
    else if (!(node instanceof Element)) return;
    else if (node.matches('.vx-mention-placeholder')) text += node.getAttribute('itemprop');
    else {
      if (blocks.has(node.tagName)) beginLine();
      node.childNodes.forEach(read);
      if (blocks.has(node.tagName) && node.nextSibling) beginLine();
    }
  };
  element.childNodes.forEach(read);
  return text;
}
