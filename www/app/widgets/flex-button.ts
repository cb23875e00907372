import { ce, createDiv, setClass } from '../core/dom/elements.ts';
import type { GestureEvent } from '../core/input/gestures.ts';
import { icon, type IconName } from './icon.ts';
import type { Direction } from './placing.ts';
import { handlePress } from './press.ts';
import { Tooltip } from './notices/tooltip.ts';

/** A round button with an icon and a tooltip, as calls and meetings have them. */
export class FlexButton {
  readonly cont: HTMLButtonElement;
  /** Gives the button its name for screen readers, with its `ariaLabel`. */
  readonly picture: HTMLElement;
  tooltip: Tooltip | undefined;
  tooltipDirection: Direction = 'up';
  active = false;
  disabled = false;
  inPopup = false;
  isPressed = false;
  lbl: HTMLElement | undefined;
  private text = '';

  constructor(
    name: string,
    tooltipText = '',
    handler?: ((event: GestureEvent) => void) | null,
    container?: Node | null,
  ) {
    this.cont = ce('button', `flex-btn ${name}-btn`, '', container);
    this.cont.type = 'button';
    this.picture = ce('span', '', '', ce('span', 'flex-btn-disc', '', this.cont));
    this.picture.role = 'img';
    if (tooltipText) this.setText(tooltipText);
    if (handler) handlePress(this.cont, (event) => !this.disabled && handler(event));
  }

  setIcon(name: IconName): void {
    this.picture.className = icon(name);
  }

  /** A text under the icon. */
  addLabel(text: string, prefix: string): void {
    this.lbl = createDiv(this.cont, `${prefix}-label`, text);
  }

  editLabel(text: string): void {
    if (this.lbl) this.lbl.textContent = text;
  }

  /** The tooltip's text. */
  setText(text = ''): void {
    // The owner may have given the picture a longer name, which then stays.
    if ((this.picture.ariaLabel ?? '') === this.text) this.picture.ariaLabel = text;
    this.text = text;
    if (this.tooltip) this.tooltip.setText(text);
    else this.tooltip = Tooltip.addTooltip(this.cont, text, this.tooltipDirection);
  }

  setTooltipDirection(direction: Direction): void {
    this.tooltipDirection = direction;
    if (this.tooltip) this.tooltip.direction = direction;
  }

  enable(enabled: boolean): void {
    this.disabled = !enabled;
    setClass(this.cont, 'disabled', this.disabled);
    this.cont.ariaDisabled = enabled ? null : 'true';
  }

  pressed(pressed: boolean): void {
    this.isPressed = pressed;
    setClass(this.cont, 'pressed', pressed);
    this.cont.ariaPressed = String(pressed);
  }
}

/** A row of round buttons. */
export class FlexButtonRow {
  readonly flexRow: HTMLElement;
  readonly buttons: FlexButton[] = [];
  tooltipDirection: Direction = 'up';

  constructor(cssClass: string, container: Node) {
    this.flexRow = createDiv(container, `flex-btn-row ${cssClass}`.trim());
  }

  addFlexButton(name: string, tooltipText?: string, handler?: (event: GestureEvent) => void): FlexButton {
    const button = new FlexButton(name, tooltipText, handler, this.flexRow);
    button.setTooltipDirection(this.tooltipDirection);
    this.buttons.push(button);
    return button;
  }

  setTooltipDirection(direction: Direction): void {
    this.tooltipDirection = direction;
    for (const button of this.buttons) button.setTooltipDirection(direction);
  }
}
