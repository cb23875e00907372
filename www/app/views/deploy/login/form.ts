import { ce, createDiv, setClass } from '../../../core/dom/elements.ts';
import { handleEvent } from '../../../core/dom/events.ts';
import { Locale } from '../../../core/locale.ts';
import { buttonTable, type button } from '../../../widgets/button.ts';
import { deployuInputField } from '../input-field.ts';

/** A step of the login page: fields, and the button that sends them off, as the Enter key does. */
export abstract class LoginForm {
  /** A real form: by it, browsers offer to remember a password, and fill it in. */
  readonly element: HTMLFormElement;
  protected main!: button;
  private under!: HTMLElement;
  private progress!: HTMLElement;
  private isWaiting = false;

  constructor(container: HTMLElement, heading = '') {
    this.element = ce('form', 'gate-page', '', container);
    if (heading) ce('h2', 'gate-title', heading, this.element);
    handleEvent(this.element, 'submit', (event) => {
      event.preventDefault();
      if (!this.isWaiting) this.submit();
    });
    for (const name of ['input', 'focusout']) handleEvent(this.element, name, () => this.refresh());
  }

  /** Does what the main button says. */
  protected abstract submit(): void;
  /** A field has changed, or was left. */
  protected abstract refresh(): void;

  /** A spinner takes the place of the button's label. */
  setWaiting(isWaiting: boolean): void {
    this.isWaiting = isWaiting;
    this.element.inert = isWaiting;
    setClass(this.element, 'waiting', isWaiting);
    this.progress.textContent = isWaiting ? Locale.S.Connecting : '';
  }

  protected addField(label: string, name: string, autocomplete: AutoFill, type?: string): deployuInputField {
    const field = new deployuInputField(this.element, label, type);
    Object.assign(field.input, { name, autocomplete });
    return field;
  }

  /** Comes after the fields. */
  protected addButtons(label: string, onCancel?: () => void): void {
    const row = new buttonTable(onCancel ? 2 : 1, this.element);
    if (onCancel) row.addButton(Locale.S.Cancel, null, onCancel);
    this.main = row.addButton(label, null, undefined, undefined, true);
    this.main.wrapper.type = 'submit';
    this.under = createDiv(this.element, 'gate-under');
    this.progress = ce('p', 'gate-progress', '', this.under);
    this.progress.role = 'status';
  }

  /** Stands under the buttons, where a wait shows its progress. */
  protected addLink(text: string, onClick: () => void): HTMLElement {
    const link = ce('button', 'gate-link', text, this.under);
    link.type = 'button';
    handleEvent(link, 'click', onClick);
    return link;
  }
}
