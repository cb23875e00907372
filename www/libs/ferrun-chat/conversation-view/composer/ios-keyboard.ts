import { pause } from '../../../../app/core/utils/waiting.ts';
import { getIosVersion } from '../../helpers/device.ts';
import type { View } from '../state.ts';
import type { Field } from './field.ts';

/**
 * In ms: how long after a send the keyboard may insert the last word again, and how long a web view takes to hand that
 * word over.
 */
const echoTime = 500;
const webViewLag = 200;

/**
 * The iPhone's keyboard inserts the last word late, as it may still correct it: sometimes after the message was sent.
 */
export class IosKeyboard {
  /** Takes the focus for a moment, which ends the word and leaves the keyboard open. */
  readonly hiddenInput = Object.assign(document.createElement('input'), {
    className: 'composer-hidden-input',
    tabIndex: -1,
    ariaHidden: 'true',
  });
  #view: View;
  #field: Field;
  #pressed: { time: number; text: string } | undefined;

  constructor(view: View, field: Field) {
    this.#view = view;
    this.#field = field;
    field.element.addEventListener('beforeinput', (event) => this.#refuseEcho(event));
  }

  get isInUse(): boolean {
    return this.#view.services.hub.browser?.os === 'iOS' && this.#field.element.matches(':focus');
  }

  /** Settles when the composer holds the last word. */
  async finishWord(): Promise<void> {
    const { composer, services } = this.#view;
    this.#pressed = { time: performance.now(), text: this.#field.text };
    if ((getIosVersion()?.[0] ?? 0) > 12) this.hiddenInput.focus({ preventScroll: true });
    else this.#field.element.blur();
    composer.focus();
    await pause(services.hub.browser?.name === 'ios-webview' ? webViewLag : 0);
  }

  #refuseEcho(event: InputEvent): void {
    const pressed = this.#pressed;
    const word = event.data ?? '';
    this.#pressed = undefined;
    if (!pressed || performance.now() - pressed.time > echoTime || word.length <= 1) return;
    if (!this.#field.text || pressed.text.includes(word)) event.preventDefault();
  }
}
