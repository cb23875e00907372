/** The native side of the editor: it draws the buttons above the page and knows the soft keyboard. */
export interface HtmlEditor {
  /**
   * `status` names the formats at the caret, joined by commas. `caretOffset` is the number of characters before
   * the selection's end.
   */
  updateButtonStatus(status: string, caretOffset: number): void;
  showIME(show: boolean): void;
}

declare const HtmlEditor: HtmlEditor;

/** The web view's own editing commands. The native side knows them by these names, in this order. */
const formats = [
  'insertUnorderedList',
  'insertOrderedList',
  'bold',
  'italic',
  'strikeThrough',
  'underline',
  'foreColor',
  'hiliteColor',
  'insertHorizontalRule',
  'justifyLeft',
  'justifyCenter',
  'justifyRight',
  'justifyFull',
  'indent',
  'outdent',
];

/** The scroll position before the soft keyboard came. It shrinks the window, and the page would jump. */
let scrolledTo = 0;

export const editor = {
  init(): void {
    document.body.contentEditable = 'true';
    document.addEventListener('selectionchange', tellStatus);
    document.addEventListener('touchend', tellStatus);
    window.addEventListener('resize', () => window.scrollTo(0, scrolledTo));
    HtmlEditor.showIME(true);
    document.body.focus();
    getSelection()!.selectAllChildren(document.body);
    getSelection()!.collapseToEnd();
  },

  /** Runs an editing command. "h1" and "h2" turn the block at the caret into that heading, or back into a paragraph. */
  execCommand(name: string, value?: string): void {
    if (name === 'h1' || name === 'h2') {
      if (!toggleHeading(name)) return;
    } else {
      const caret = name.endsWith('List') ? caretInText() : 0;
      document.execCommand(name, false, value);
      // After making a list, Chromium puts the caret before it, where the user would go on typing.
      if (caret) placeCaret(caret);
    }
    tellStatus();
    HtmlEditor.showIME(false);
  },
};

/** Without a selection there is no block to change. */
function toggleHeading(name: 'h1' | 'h2'): boolean {
  const anchor = getSelection()?.anchorNode;
  if (!anchor) return false;
  const element = anchor instanceof Element ? anchor : anchor.parentElement;
  const isHeading = element?.localName === name;
  if (isHeading) document.execCommand('removeFormat');
  document.execCommand('formatBlock', false, isHeading ? 'p' : name);
  return true;
}

function tellStatus(): void {
  scrolledTo = window.scrollY;
  const active = formats.filter((name) => document.queryCommandState(name));
  const block = document.queryCommandValue('formatBlock');
  HtmlEditor.updateButtonStatus([...active, block].filter(Boolean).join(), caretOffset());
}

function caretOffset(): number {
  const selection = getSelection();
  if (!selection?.rangeCount) return 0;
  const { endContainer, endOffset } = selection.getRangeAt(0);
  const before = document.createRange();
  before.selectNodeContents(document.body);
  before.setEnd(endContainer, endOffset);
  return before.toString().length;
}

/** The caret's position in its text. 0 if no text stands before it on its line, and for a selection. */
function caretInText(): number {
  const { focusNode, focusOffset, isCollapsed } = getSelection()!;
  return isCollapsed && focusNode instanceof Text && focusOffset > 0 ? caretOffset() : 0;
}

function placeCaret(offset: number): void {
  const texts = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT);
  let before = 0;
  while (texts.nextNode()) {
    const { length } = texts.currentNode as Text;
    if (before + length >= offset) {
      getSelection()!.collapse(texts.currentNode, offset - before);
      return;
    }
    before += length;
  }
}
