import { ce, createDiv, setClass, toggleClasses } from '../core/dom/elements.ts';
import type { GestureEvent } from '../core/input/gestures.ts';
import { handlePress } from './press.ts';

export interface ToggleOptions {
  /** A press only asks: the callback gets the present state, and the owner changes it with `setCheck`. */
  withConfirmationDialog?: boolean;
  checked?: boolean;
}

export type ToggleCallback = (checked: boolean, event: GestureEvent) => void;

/** An on/off switch. */
export class Toggle {
  readonly wrapper: HTMLElement;
  /** The switch itself. Give it an `ariaLabel` where its two labels don't say what it switches. */
  readonly outer: HTMLButtonElement;
  readonly button: HTMLElement;
  readonly leftLabel: HTMLElement | undefined;
  readonly rightLabel: HTMLElement | undefined;
  checked = false;
  disabled = false;

  constructor(
    container: Node,
    callback?: ToggleCallback | null,
    cssClass = '',
    leftLabel = '',
    rightLabel = '',
    { withConfirmationDialog = false, checked = false }: ToggleOptions = {},
  ) {
    this.wrapper = createDiv(container, `toggle-outer-labels ${cssClass}`.trim());
    if (leftLabel) this.leftLabel = createDiv(this.wrapper, 'toggle-outer-label-on', leftLabel);
    this.outer = ce('button', 'toggle-outer', '', this.wrapper);
    this.outer.type = 'button';
    this.outer.role = 'switch';
    this.outer.ariaLabel = [leftLabel, rightLabel].filter(Boolean).join(', ') || null;
    this.button = ce('span', 'toggle-button', '', this.outer);
    if (rightLabel) this.rightLabel = createDiv(this.wrapper, 'toggle-outer-label-off', rightLabel);
    this.draw();
    if (checked) this.toggle(true);

    handlePress(this.outer, (event) => {
      event.stopPropagation();
      if (this.disabled) return;
      if (!withConfirmationDialog) this.toggle();
      callback?.(this.checked, event);
    });
  }

  toggle(forceOn = false): void {
    this.checked = forceOn || !this.checked;
    this.draw();
  }

  /** Draws the state: in the label if there is one only, else at the switch. */
  private draw(): void {
    const { checked, leftLabel, rightLabel } = this;
    this.outer.ariaChecked = String(checked);
    toggleClasses(this.button, checked, 'button-on', 'button-off');
    if (Boolean(leftLabel) === Boolean(rightLabel)) {
      toggleClasses(this.outer, checked, 'toggle-on', 'toggle-off');
    } else {
      setClass(leftLabel ?? rightLabel, 'toggle-label-on', checked);
    }
  }

  setCheck(checked: boolean): void {
    if (checked !== this.checked) this.toggle();
  }

  enable(enabled = true): void {
    this.disabled = !enabled;
    this.outer.ariaDisabled = enabled ? null : 'true';
    this.setActive(enabled);
  }

  /** Changes only the look: an inactive switch still takes presses. */
  setActive(active: boolean): void {
    setClass(this.outer, 'inactive', !active);
  }

  setHeight(height: number): void {
    this.outer.style.setProperty('--toggle-h', `${height}px`);
  }
}
