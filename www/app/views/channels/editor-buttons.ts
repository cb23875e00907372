import { addSpinner } from '../../core/dom/spinners.ts';
import { Locale } from '../../core/locale.ts';
import { button } from '../../widgets/button.ts';

/** The foot of an editor: Cancel, and the button that saves. */
export class EditorButtons {
  readonly main: button;
  isBusy = false;
  private readonly label: string;

  constructor(container: HTMLElement, label: string, onCancel: () => void, onSave: () => void) {
    this.label = label;
    new button(Locale.S.Cancel, null, container, onCancel);
    this.main = new button(label, null, container, onSave, true);
    this.main.wrapper.ariaLabel = label;
  }

  enable(isEnabled: boolean): void {
    this.main.enable(isEnabled && !this.isBusy);
  }

  setBusy(isBusy: boolean): void {
    this.isBusy = isBusy;
    this.main.enable(!isBusy);
    this.main.set(isBusy ? '' : this.label);
    if (isBusy) addSpinner(this.main.content);
  }
}
