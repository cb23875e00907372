/** The time for kerning and ligatures grows with the square of a word's length. */
const longWord = /\S{300}/;
/** No language puts so many on one letter. */
const tooManyMarks = /(?<=\p{M}{20})\p{M}+/gu;
/** Never within a sign that is made of several, nor where letters join. */
const stretches = /[^]{1000}[^]*?[ -~](?![\p{M}\u200d])|[^]+/gu;

/** Anybody can send a text that the browser needs minutes to lay out. It looks the same afterwards. */
export function easeLayout(text: DocumentFragment): void {
  if (text.textContent.length < 1000) return;
  if (longWord.test(text.textContent)) {
    const plain = document.createElement('span');
    plain.style.fontKerning = 'none';
    plain.style.fontVariantLigatures = 'none';
    plain.append(text);
    text.append(plain);
  }
  // For each line it goes through the whole stretch of text.
  for (const node of textsIn(text))
    node.replaceWith(...node.data.replace(tooManyMarks, '').match(stretches)!);
}

export function textsIn(root: DocumentFragment): Text[] {
  const walker = document.createTreeWalker(root, NodeFilter.SHOW_TEXT);
  const texts: Text[] = [];
  while (walker.nextNode()) texts.push(walker.currentNode as Text);
  return texts.filter(({ data }) => data);
}
