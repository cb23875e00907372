import { clamp } from 'es-toolkit';
import { createDiv, px, setClass } from '../core/dom/elements.ts';
import { evCoords, handleClick, handleEvent } from '../core/dom/events.ts';

/** Empty items at each end let the first and the last stand in the middle. */
const PADDING = ['', ''];

/** How far each key turns the wheel. Up is more, as in every spin button. */
const steps: Partial<Record<string, number>> = {
  ArrowUp: 1,
  ArrowDown: -1,
  PageUp: 3,
  PageDown: -3,
  Home: -Infinity,
  End: Infinity,
};

/** A wheel of texts. It scrolls freely, and the browser lets it rest with one of them in the middle. */
export class HomingSpindle {
  static readonly HOMING_SPINDLE_DEFAULT_ITEM_HEIGHT = 32;
  static readonly HOMING_SPINDLE_DEFAULT_FRAME_HEIGHT = 144;

  /** What scrolls and takes the keys. Give it an `ariaLabel`. */
  readonly frame: HTMLElement;
  private readonly items: readonly string[];
  private readonly rows: HTMLElement[];
  private readonly itemHeight: number;
  /** In pixels, from the frame's top to the item in its middle. */
  private readonly margin: number;
  private index = 0;
  /** Whether the wheel is turning by itself to the selected item. Those that pass meanwhile don't get selected. */
  private isHoming = false;

  /** The parent must be on the screen: nothing else can be scrolled. */
  constructor(
    parent: HTMLElement,
    items: readonly string[],
    initial: string,
    itemHeight: number = HomingSpindle.HOMING_SPINDLE_DEFAULT_ITEM_HEIGHT,
    frameHeight: number = HomingSpindle.HOMING_SPINDLE_DEFAULT_FRAME_HEIGHT,
  ) {
    this.items = items;
    this.itemHeight = itemHeight;
    this.margin = (frameHeight - itemHeight) / 2;
    const outer = createDiv(parent, 'homing-spindle-frame-outer');
    outer.style.setProperty('--item-h', px(itemHeight));
    this.frame = createDiv(outer, 'homing-spindle-frame no-touch-scrolling');
    this.frame.style.height = px(frameHeight);
    Object.assign(this.frame, {
      role: 'spinbutton',
      tabIndex: 0,
      ariaValueMin: 1,
      ariaValueMax: items.length,
    });
    const strip = createDiv(this.frame, 'homing-spindle-spindle');
    const rows = [...PADDING, ...items, ...PADDING].map((item) =>
      createDiv(strip, 'homing-spindle-item', item),
    );
    this.rows = rows.slice(PADDING.length, -PADDING.length);
    this.listen();
    this.homeTo(items.indexOf(initial), 'instant');
  }

  getSelectedItem(): string {
    return this.items[this.index]!;
  }

  private listen(): void {
    const { frame } = this;
    for (const name of ['wheel', 'touchmove'])
      handleEvent(frame, name, () => (this.isHoming = false), { passive: true });
    handleEvent(frame, 'scroll', () => this.onScroll(), { passive: true });
    handleClick(frame, (event) => {
      const y = evCoords(event).y - frame.getBoundingClientRect().top;
      if (y < this.margin) this.homeTo(this.index - 1);
      else if (y > this.margin + this.itemHeight) this.homeTo(this.index + 1);
    });
    handleEvent(frame, 'keydown', (event) => {
      const step = steps[event.key];
      if (!step) return;
      event.preventDefault();
      this.homeTo(this.index + step);
    });
  }

  private onScroll(): void {
    if (!this.isHoming)
      this.select(Math.round((this.frame.scrollTop + this.margin) / this.itemHeight) - PADDING.length);
  }

  /** Selects an item and turns the wheel to it. Without `behavior`, the style sheet says whether the turn is seen. */
  private homeTo(index: number, behavior: ScrollBehavior = 'auto'): void {
    this.select(index);
    this.isHoming = true;
    this.frame.scrollTo({ top: (this.index + PADDING.length) * this.itemHeight - this.margin, behavior });
  }

  private select(index: number): void {
    this.index = clamp(index, 0, this.items.length - 1);
    for (const [at, row] of this.rows.entries()) setClass(row, 'selected', at === this.index);
    this.frame.ariaValueNow = String(this.index + 1);
    this.frame.ariaValueText = this.getSelectedItem();
  }
}
