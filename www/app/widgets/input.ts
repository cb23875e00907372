import { ce, setClass } from '../core/dom/elements.ts';
import { handleEvent } from '../core/dom/events.ts';
import { isComposing } from '../core/input/composing.ts';

/** A field for one line of text. Its label stands in the empty field and moves above the text. */
export class Input {
  readonly container: HTMLLabelElement;
  readonly input: HTMLInputElement;
  readonly label: HTMLElement | undefined;
  /** What the Enter key does. */
  onReturn: (() => void) | undefined;

  constructor(container: Node, cssClass = '', placeholder = '', maxLength?: number) {
    this.container = ce('label', `vrl-input ${cssClass}`.trim(), '', container);
    this.input = ce('input', '', '', this.container);
    this.input.type = 'text';
    if (maxLength) this.input.maxLength = maxLength;
    if (placeholder) {
      this.input.ariaPlaceholder = placeholder;
      this.label = ce('span', 'label', placeholder, this.container);
      handleEvent(this.input, 'input', () => this.showEmpty());
      this.showEmpty();
    }
    handleEvent(this.input, 'keydown', (event) => {
      if (event.key !== 'Enter' || isComposing(event) || !this.onReturn) return;
      // Otherwise the key would also press the dialog's default button.
      event.preventDefault();
      this.onReturn();
    });
  }

  private showEmpty(): void {
    if (this.label) setClass(this.container, 'empty', !this.input.value);
  }

  getValue(): string {
    return this.input.value;
  }

  setValue(text: string): void {
    this.input.value = text;
    this.showEmpty();
  }

  setType(type: string): void {
    this.input.type = type;
  }

  blur(): void {
    this.input.blur();
  }

  setDisabled(disabled: boolean): void {
    setClass(this.container, 'disabled', disabled);
    this.input.readOnly = disabled;
    this.input.disabled = disabled;
  }

  setInvalid(invalid: boolean): void {
    setClass(this.container, 'invalid', invalid);
    this.input.ariaInvalid = invalid ? 'true' : null;
  }
}
