import type { CallV2 } from '../../../calls/model/call.ts';
import { addClass, createDiv } from '../../../core/dom/elements.ts';
import type { View } from '../../../core/view/view.ts';
import { isTelephonyOnlyMode } from '../../../server/user/rights.ts';
import { Popup } from '../../../widgets/menus/popup.ts';
import { sendTone } from './local-tone.ts';

const SIZE = { w: 300, h: 370 };
const PHONE_WINDOW_SIZE = { w: 260, h: 370 };

/** A desktop's keypad for a call's tones, above the element. */
export function openKeypadPopup(view: View, anchor: HTMLElement, call: CallV2, onClose: () => void): Popup {
  const closed = new AbortController();
  const { left, width, top } = anchor.getBoundingClientRect();
  const popup = new Popup(left + width / 2, top, {
    ...(isTelephonyOnlyMode() ? PHONE_WINDOW_SIZE : SIZE),
    direction: 'up',
    className: 'keypad-popup',
    chevronClassName: 'keypad-popup-chevron',
    onClose() {
      closed.abort();
      view.removeSubView(keypad);
      onClose();
    },
  });
  // The call's buttons stay in use, and other calls may ring. A press anywhere else leaves the call.
  addClass(popup.blocker, 'lets-through');
  const leave = ({ target }: Event) => {
    const isAbove = (target as Element).closest('[popover], dialog');
    if (!isAbove && ![view.container, anchor].some((part) => part.contains(target as Node))) popup.close();
  };
  const { signal } = closed;
  window.addEventListener('click', leave, { capture: true, signal });
  // What is typed goes on to the keypad.
  view.container.addEventListener('mousedown', (event) => event.preventDefault(), { signal });
  const init = { dtmf: true, psp: false, sendTone: (tone: string) => sendTone(call, tone) };
  const keypad = view.loadSubView('phonekeypad', init, createDiv(popup.popup));
  keypad.sendMessage({ name: 'setKeypadNumber', number: call.getSentDtmf() });
  return popup;
}
