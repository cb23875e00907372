import { addClass, ce, createDiv, setClass } from '../core/dom/elements.ts';
import type { GestureEvent } from '../core/input/gestures.ts';
import { handlePress } from './press.ts';

export type PressCallback = (event: GestureEvent) => void;

/** A button whose look comes from the classes that its owner adds. Its label stands under it, or in it. */
export class customButton {
  readonly wrapper: HTMLButtonElement;
  readonly background: HTMLElement;
  readonly mid: HTMLElement;
  readonly content: HTMLElement;
  enabled = true;
  isPressed = false;
  callback: PressCallback | undefined;

  /** Without a container, the caller places the button later. */
  constructor(container?: Node | null, callback?: PressCallback | null, label = '', labelAsContent = false) {
    this.wrapper = ce('button', 'cust-button-wrapper', '', container);
    this.wrapper.type = 'button';
    this.background = createDiv(this.wrapper, 'cust-button-background');
    this.mid = createDiv(this.background, 'button-middle');
    this.content = createDiv(this.mid, 'cust-button-content');
    if (!label) addClass(this.content, 'no-label');
    else if (labelAsContent) this.content.textContent = label;
    else createDiv(this.wrapper, 'cust-button-label', label);
    this.callback = callback ?? undefined;
    handlePress(this.wrapper, (event) => this.onTap(event));
  }

  protected onTap(event: GestureEvent): void {
    if (this.enabled) this.callback?.(event);
  }

  setCustomClasses(wrapper = '', background = '', content = ''): void {
    addClass(this.wrapper, wrapper);
    addClass(this.background, background);
    addClass(this.content, content);
  }

  hide(): void {
    this.wrapper.hidden = true;
  }

  pressed(pressed: boolean): void {
    this.isPressed = pressed;
    for (const part of [this.wrapper, this.content]) setClass(part, 'pressed', pressed);
    this.wrapper.ariaPressed = String(pressed);
  }

  enable(enabled: boolean): void {
    if (enabled === this.enabled) return;
    this.enabled = enabled;
    for (const part of [this.wrapper, this.content]) setClass(part, 'disabled', !enabled);
    this.wrapper.ariaDisabled = enabled ? null : 'true';
  }
}

/** Rows of custom buttons in columns of given ratios. */
export class customButtonTable {
  readonly table: HTMLTableElement;
  readonly tableColArray: HTMLTableColElement[];
  currentRow!: HTMLTableRowElement;

  constructor(colRatios: readonly number[], container: Node, cssClass = '') {
    this.table = ce('table', `custom-button-table ${cssClass}`.trim(), '', container);
    this.table.role = 'presentation';
    this.tableColArray = colRatios.map(() => ce('col', '', '', this.table));
    this.setColRatio(colRatios);
    this.addRow();
  }

  setColRatio(ratios: readonly number[]): void {
    const sum = ratios.reduce((total, ratio) => total + ratio, 0);
    for (const [index, column] of this.tableColArray.entries()) {
      column.style.width = `${(100 / sum) * (ratios[index] ?? 0)}%`;
    }
  }

  addRow(): void {
    this.currentRow = ce('tr', '', '', this.table);
  }

  addButton(
    callback?: PressCallback | null,
    colSpan?: number,
    label?: string,
    labelAsContent?: boolean,
  ): customButton {
    return new customButton(this.addSpacer(colSpan), callback, label, labelAsContent);
  }

  addCustomButton(button: customButton, colSpan?: number): void {
    this.addSpacer(colSpan).append(button.wrapper);
  }

  /** Adds an empty cell. */
  addSpacer(colSpan = 1): HTMLTableCellElement {
    const cell = ce('td', '', '', this.currentRow);
    cell.colSpan = colSpan;
    return cell;
  }
}
