import type { editor, HtmlEditor } from '../../../editor/editor.ts';
import { ce, createDiv } from '../../../www/app/core/dom/elements.ts';
import { opener, section } from '../parts.ts';
import type { Entry } from './index.ts';

/** The window of the editor's web view. */
type Page = Window & { HtmlEditor: HtmlEditor; mx_editor: typeof editor };

const labels: Record<string, string> = {
  bold: 'Bold',
  italic: 'Italic',
  underline: 'Underline',
  h1: 'Heading',
  h2: 'Subheading',
  insertUnorderedList: 'List',
  insertOrderedList: 'Numbered list',
  justifyLeft: 'Left',
  justifyCenter: 'Centred',
  indent: 'Further in',
  outdent: 'Further out',
};

/** The phone's side of the editor: its buttons show what is on at the caret. */
export const richText: Entry = {
  name: 'editor',
  title: 'Rich text',
  show(stage) {
    const row = section(stage, 'Rich text', 'The page that a phone lays under buttons of its own.');
    const frame = ce('iframe', 'gallery-editor');
    const page = () => frame.contentWindow as Page;
    const buttons = Object.entries(labels).map(([name, label]) => {
      const button = opener(row, label, () => page().mx_editor.execCommand(name));
      // Keeps the focus, and with it the caret, in the text.
      button.addEventListener('pointerdown', (event) => event.preventDefault());
      return [name, button] as const;
    });
    const caret = ce('output', '', '', createDiv(row, 'gallery-caret'));
    frame.title = 'Text';
    frame.src = 'editor/index.html';
    frame.onload = () => {
      page().HtmlEditor = {
        updateButtonStatus(status, offset) {
          const active = status.split(',');
          for (const [name, button] of buttons) button.ariaPressed = String(active.includes(name));
          caret.value = `Caret after ${offset} characters`;
        },
        // Does nothing: a browser can't show a soft keyboard, and a touch screen shows its own.
        showIME() {},
      };
      page().mx_editor.init();
    };
    row.append(frame);
  },
};
