import { selectOnFocus } from '../../core/input/focus.ts';
import { Input } from '../../widgets/input.ts';

/** A line to type on. Codes and names are taken as they are typed. */
export class deployuInputField extends Input {
  constructor(container: HTMLElement, placeholder: string, type = 'text') {
    super(container, '', placeholder);
    this.setType(type);
    Object.assign(this.input, { autocapitalize: 'off', spellcheck: false, enterKeyHint: 'go' });
    this.input.setAttribute('autocorrect', 'off');
    selectOnFocus(this.input);
  }

  focus(): void {
    this.input.focus({ preventScroll: true });
  }

  setPlaceholder(text: string): void {
    if (this.label) this.label.textContent = text;
  }
}
