import type { CallV2 } from '../../../calls/model/call.ts';
import type { CallUiEntry } from '../../../calls/ui/list/entry.ts';
import { isRinging } from '../../../calls/ui/list/primary.ts';
import { build } from '../../../core/build.ts';
import { ce, createDiv, setClass } from '../../../core/dom/elements.ts';
import { changes } from '../../../core/input/late-press.ts';
import { kivo } from '../../../core/kivo.ts';
import { Locale } from '../../../core/locale.ts';
import { IS_DESKTOP_CLIENT } from '../../../core/platform.ts';
import type { View } from '../../../core/view/view.ts';
import type { Popup } from '../../../widgets/menus/popup.ts';
import { openKeypadPopup } from '../parts/keypad-popup.ts';
import { sendTone } from '../parts/local-tone.ts';
import { handlePress } from '../../../widgets/press.ts';

/** In ms after the last key: when a keypad closes that a hot key has opened. */
const HOTKEY_KEYPAD_TIME = 5000;

interface KeypadOwner {
  call(): CallV2 | undefined;
  onToggle(isOpen: boolean): void;
}

/** The keypad for tones: a pop-up on desktops, a panel over the call on phones. */
export class InCallKeypad {
  /** The call for which the keypad is open: its digits are for no other. */
  private call: CallV2 | undefined;
  private readonly view: View;
  private readonly owner: KeypadOwner;
  private readonly panel: { element: HTMLElement; keypad: View } | undefined;
  private popup: Popup | undefined;
  /** The app's back action, while the keypad's own stands in its place. */
  private keptBack: (() => void) | undefined;
  /** Runs only for a keypad that a hot key has opened. */
  private closing: ReturnType<typeof setTimeout> | undefined;
  private readonly sendTone = (tone: string) => sendTone(this.call, tone);

  constructor(view: View, banner: HTMLElement, owner: KeypadOwner) {
    this.view = view;
    this.owner = owner;
    if (IS_DESKTOP_CLIENT) return;
    const element = createDiv(null, 'call-stage keypad-panel');
    element.hidden = true;
    banner.before(element);
    const init = { dtmf: true, psp: false, sendTone: this.sendTone };
    this.panel = { element, keypad: view.loadSubView('phonekeypad', init, createDiv(element)) };
    const back = ce('button', 'return-to-call', Locale.S.ReturnToCall, element);
    setClass(back, 'ios', build.ios);
    handlePress(back, () => {
      changes(element);
      this.close();
    });
  }

  get isOpen(): boolean {
    return this.call !== undefined;
  }

  open(anchor: HTMLElement): void {
    const call = this.owner.call();
    if (this.isOpen || !call) return;
    this.call = call;
    this.owner.onToggle(true);
    if (!this.panel) {
      this.popup = openKeypadPopup(this.view, anchor, call, () => this.close());
      return;
    }
    changes(this.panel.element);
    this.keptBack = kivo.app.onBack;
    kivo.app.onBack = () => this.close();
    this.showPanel({ number: call.getSentDtmf(), dtmf: true, sendTone: this.sendTone });
  }

  /** Opens the keypad for a while. One that the user has opened by hand stays. */
  openByHotkey(anchor: HTMLElement): void {
    if (this.isOpen && !this.closing) return;
    this.open(anchor);
    clearTimeout(this.closing);
    this.closing = setTimeout(() => this.close(), HOTKEY_KEYPAD_TIME);
  }

  /** Closes the keypad when its call has gone or another one is in front, but not while somebody else rings. */
  follow(calls: readonly CallUiEntry[], primary: CallUiEntry): void {
    const isThere = calls.some(({ callV2 }) => callV2 === this.call);
    if (!isThere || (primary.callV2 !== this.call && !isRinging(primary))) return this.close();
    // For the call that rings, another button stands where the keypad's was.
    if (this.popup) this.popup.chevron.hidden = primary.callV2 !== this.call;
  }

  close(): void {
    if (!this.isOpen) return;
    this.call = undefined;
    clearTimeout(this.closing);
    this.popup?.close();
    if (this.keptBack) kivo.app.onBack = this.keptBack;
    this.closing = this.popup = this.keptBack = undefined;
    this.showPanel({ number: '', dtmf: false });
    this.owner.onToggle(false);
  }

  private showPanel(mode: object): void {
    if (!this.panel) return;
    this.panel.element.hidden = !this.isOpen;
    setClass(this.view.container, 'cticontainer', this.isOpen);
    this.panel.keypad.sendMessage({
      name: 'setKeypadMode',
      psp: Boolean(this.owner.call()?.pspCall),
      ...mode,
    });
  }
}
