import { roof } from '../../core/roof.ts';
import { get } from '../../core/settings/lookup.ts';
import type { SettingPath } from '../../core/settings/paths.ts';
import { ce, createDiv, setClass } from '../../core/dom/elements.ts';
import { handleClick, handleEvent } from '../../core/dom/events.ts';
import { isComposing } from '../../core/input/composing.ts';
import { kivo } from '../../core/kivo.ts';
// Imported from their own files: the index leads to dialogs that extend this class.
import { RETURN_KEY } from './default-key.ts';
import { dropdown } from '../menus/dropdown.ts';
import { Input } from '../input.ts';

/** A field whose Return key does something. */
type ReturnInput = HTMLInputElement & { onReturn?: () => void };

/** What callers put between a dialog's text and its buttons. */
export abstract class DialogForm {
  abstract readonly controls: Record<'form' | 'title' | 'popupText', HTMLElement>;

  addText(text: string, className = ''): HTMLElement {
    return createDiv(this.controls.form, `extra-dialog-text ${className}`.trim(), text);
  }

  clearText(): void {
    for (const text of this.controls.form.querySelectorAll('.extra-dialog-text')) text.remove();
  }

  addPrompt(text: string): HTMLElement {
    return createDiv(this.controls.form, 'popup-prompt', text);
  }

  addDivider(): HTMLElement {
    return createDiv(this.controls.form, 'popup-div');
  }

  /** A link that opens outside the app. */
  addUrl(address: string, text = address): HTMLElement {
    const link = ce('a', 'popup-text', text, this.controls.form);
    handleClick(link, () => kivo.externalUrl(address));
    return link;
  }

  addBlock(withMargin = false, className = 'popup-entry-block'): HTMLElement {
    return createDiv(this.controls.form, withMargin ? `${className} popup-entry-margin` : className);
  }

  addInput(type?: string, className = ''): ReturnInput {
    const input: ReturnInput = ce('input', className, '', this.addBlock());
    if (type) input.type = type;
    handleEvent(input, 'keydown', (event) => {
      if (event.keyCode !== RETURN_KEY || isComposing(event) || !input.onReturn) return;
      event.preventDefault();
      input.onReturn();
    });
    return input;
  }

  addFormInput(
    type?: string,
    className?: string,
    placeholder?: string,
    value?: string,
    maxLength?: number,
  ): Input {
    const input = new Input(this.addBlock(false, 'popup-input-block'), className, placeholder, maxLength);
    if (type) input.setType(type);
    if (value) input.setValue(value);
    return input;
  }

  addDropdown<Item extends { name?: string }>(title: string, onSelect: (item: Item) => void): dropdown<Item> {
    return new dropdown(title, this.addBlock(), onSelect);
  }

  addValidationText(text = ''): { show(invalid: boolean, text?: string): void } {
    const line = createDiv(this.controls.form, 'popup-validation', text);
    line.role = 'status';
    return {
      show(invalid, newText) {
        if (newText !== undefined) line.textContent = newText;
        setClass(line, 'invalid', invalid);
      },
    };
  }

  /** Adds a box to tick. It always starts empty: callers show the dialog only until the user has ticked it. */
  addDoNotShowAgain(label: string, setting: SettingPath): void {
    this.addDivider();
    const line = ce('label', 'checkbox-label notShowAgain-label', '', this.controls.form);
    const box = ce('input', 'checkbox-left', '', line);
    box.type = 'checkbox';
    line.append(label);
    handleEvent(box, 'change', () => {
      const value = !get(setting);
      roof.setSetting(setting, value);
      box.checked = value;
    });
  }
}
