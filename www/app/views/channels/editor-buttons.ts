import { Locale } from '../../core/locale.ts';
import { button } from '../../widgets/button.ts';

/** The foot of an editor: Cancel, and the button that saves. */
export class EditorButtons {
  readonly main: button;

  constructor(container: HTMLElement, label: string, onCancel: () => void, onSave: () => void) {
    new button(Locale.S.Cancel, null, container, onCancel);
    this.main = new button(label, null, container, onSave, true);
  }

  enable(isEnabled: boolean): void {
    this.main.enable(isEnabled);
  }

  setBusy(isBusy: boolean): void {
    this.main.setBusy(isBusy);
  }
}
