import { ce, createDiv } from '../../core/dom/elements.ts';
import { Locale } from '../../core/locale.ts';
import { Chooser } from '../../widgets/dialogs/chooser.ts';
import { Toggle } from '../../widgets/toggle.ts';

interface SwitchListOptions<Item> {
  /** What screen readers call the list. */
  label: string;
  rowClass: string;
  /** Draws what fills the row up to its switch. */
  drawRow(row: HTMLElement, item: Item): void;
  /** All that a row says. It also names the switch. While the text stays the same, the row stays, with the focus. */
  textOf(item: Item): string;
  isOn(item: Item): boolean;
  onSwitch(item: Item, isOn: boolean): void;
  onOpen(item: Item): void;
}

/** Rows that open something, each with a switch at its end. */
export class SwitchList<Item extends { id: number }> {
  readonly chooser: Chooser<Item>;
  private readonly options: SwitchListOptions<Item>;
  private readonly switches = new Map<number, Toggle>();
  private drawn = '';

  constructor(element: HTMLElement, options: SwitchListOptions<Item>) {
    this.options = options;
    element.role = 'list';
    element.ariaLabel = options.label;
    this.chooser = new Chooser<Item>(element, []);
    this.chooser.alwaysSelect = true;
    this.chooser.itemRenderFunc = (row, item, index) => this.drawRow(row, item, index);
    this.chooser.selectHandler = (index) => options.onOpen(this.chooser.list[index]!);
  }

  show(items: readonly Item[]): void {
    const { chooser, options, switches } = this;
    const looks = JSON.stringify(items.map((item) => [item.id, options.textOf(item)]));
    chooser.list = [...items];
    if (looks !== this.drawn) {
      switches.clear();
      chooser.fill(`switch-row ${options.rowClass}`);
    }
    this.drawn = looks;
    chooser.el.hidden = items.length === 0;
    for (const item of items) switches.get(item.id)?.setCheck(options.isOn(item));
  }

  private drawRow(row: HTMLElement, item: Item, index: number): void {
    const { drawRow, textOf, onSwitch } = this.options;
    row.setAttribute('listId', String(item.id));
    drawRow(row, item);
    const place = createDiv(row, 'switch-row-end');
    // Shows while the switch is off. Screen readers hear that from the switch itself.
    ce('span', 'switch-row-off', Locale.S.Off, place).ariaHidden = 'true';
    const toggle = new Toggle(place, (isOn) => onSwitch(this.chooser.list[index]!, isOn));
    toggle.outer.ariaLabel = textOf(item);
    this.switches.set(item.id, toggle);
  }
}
