import type { templates } from '../../../../templates/templates.g.ts';
import { ce, setClass } from '../../../core/dom/elements.ts';
import { handleClick } from '../../../core/dom/events.ts';
import type { PartsOf } from '../../../core/markup.ts';
import { dialText, moveCaret, type DialText } from './dial-text.ts';

export type KeypadFrame = PartsOf<typeof templates.phonekeypad>;

/** From so many characters on, they are drawn smaller. */
const LONG = 14;

/** The keypad's field: an element for each character, so that a finger can put the caret between them. */
export class Display {
  field = dialText();
  /** Whether the caret shows. Somebody has to place it first. */
  hasCaret = false;
  private readonly frame: KeypadFrame;
  private digits: HTMLElement[] = [];

  constructor(frame: KeypadFrame) {
    this.frame = frame;
  }

  placeCaretByTap(): void {
    const { display, caret } = this.frame;
    handleClick(display, ({ target }) => {
      if (target === caret) return;
      const index = this.digits.indexOf(target as HTMLElement);
      this.hasCaret = true;
      this.show(moveCaret(this.field, index < 0 ? Infinity : index));
    });
  }

  moveCaret(to: number): void {
    if (this.hasCaret) this.show(moveCaret(this.field, to));
  }

  /** Draws the text anew from the first change on. */
  private redraw(text: string): void {
    let same = 0;
    while (same < text.length && text[same] === this.field.text[same]) same++;
    const added = Array.from(text.slice(same), (character) => ce('span', 'kpd-digit', character));
    for (const gone of this.digits.splice(same, Infinity, ...added)) gone.remove();
    this.frame.trailingDigit.before(...added);
  }

  show(field: DialText): void {
    const { display, trailingDigit, caret, back } = this.frame;
    const { text } = field;
    this.redraw(text);
    this.field = field;
    const next = this.digits[field.caret] ?? trailingDigit;
    next.prepend(caret);
    setClass(caret, 'kpd-caret-hidden', !this.hasCaret);
    setClass(display, 'long-number', text.length >= LONG);
    back.style.visibility = text ? '' : 'hidden';
    display.scrollLeft = next.offsetLeft - display.clientWidth / 2;
  }
}
