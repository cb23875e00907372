import { createDiv } from '../../core/dom/elements.ts';
import { handleEvent } from '../../core/dom/events.ts';
import { kivo } from '../../core/kivo.ts';

const LETTERS = [...'ABCDEFGHIJKLMNOPQRSTUVWXYZ'];

const INDEX_ALPHABET = {
  long: ['#', ...LETTERS],
  short: ['#AB', 'CDE', 'FGH', 'IJK', 'LMN', 'OPQ', 'RST', 'UVW', 'XYZ'],
} as const;

/** In pixels: with less height than this for each letter, they stand in groups. */
const LEAST_HEIGHT = 11;

/** The letters beside a list that is longer than the window. A finger can slide along them. */
export class ContactListIndex {
  readonly element: HTMLElement;
  wantIndex = false;
  onIndexSelected: ((letter: string) => void) | undefined;
  private readonly itemHeight: number;
  private count = 0;
  private letters: readonly string[] = [];
  private selected = '';

  constructor(parent: HTMLElement, itemHeight: number, className = 'contact-list-index') {
    this.itemHeight = itemHeight;
    this.element = createDiv(parent, `${className} unselectabletext`);
    // Screen readers pass the letters over: with a keyboard one types them.
    this.element.ariaHidden = 'true';
    this.element.hidden = true;
    handleEvent(this.element, 'pointerdown', (event) => {
      this.selected = '';
      this.element.setPointerCapture(event.pointerId);
      this.select(event);
    });
    handleEvent(this.element, 'pointermove', (event) => event.buttons && this.select(event));
  }

  /** Goes to the letter at the finger's height, even if the finger has left the letters sideways. */
  private select({ clientY }: PointerEvent): void {
    const { top, height } = this.element.getBoundingClientRect();
    const place = Math.floor(((clientY - top) / height) * this.letters.length);
    const [letter] = this.letters[Math.min(Math.max(place, 0), this.letters.length - 1)] ?? '';
    if (!letter || letter === this.selected) return;
    this.selected = letter;
    this.onIndexSelected?.(letter);
  }

  setContactsList({ length }: readonly unknown[]): void {
    this.count = length;
    this.checkIndex();
  }

  checkIndex(): boolean {
    this.wantIndex = this.count * this.itemHeight > kivo.v.h;
    this.element.hidden = !this.wantIndex;
    if (this.wantIndex) this.renderIndex();
    return this.wantIndex;
  }

  renderIndex(): void {
    const { long, short } = INDEX_ALPHABET;
    const letters = this.element.clientHeight < LEAST_HEIGHT * long.length ? short : long;
    if (letters === this.letters) return;
    this.letters = letters;
    this.element.replaceChildren(
      ...letters.map((text) => createDiv(null, 'contact-list-index-element', text)),
    );
  }

  onSize(): void {
    this.checkIndex();
  }
}
