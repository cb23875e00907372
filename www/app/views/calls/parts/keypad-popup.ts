import type { CallV2 } from '../../../calls/model/call.ts';
import { createDiv } from '../../../core/dom/elements.ts';
import type { View } from '../../../core/view/view.ts';
import { isTelephonyOnlyMode } from '../../../server/user/rights.ts';
import { Popup } from '../../../widgets/menus/popup.ts';
import { sendTone } from './local-tone.ts';

const SIZE = { w: 300, h: 370 };
const PHONE_WINDOW_SIZE = { w: 260, h: 370 };

/** A desktop's keypad for tones, above the element. */
export function openKeypadPopup(
  view: View,
  anchor: HTMLElement,
  callOf: () => CallV2 | undefined,
  onClose: () => void,
): Popup {
  const { left, width, top } = anchor.getBoundingClientRect();
  const popup = new Popup(left + width / 2, top, {
    ...(isTelephonyOnlyMode() ? PHONE_WINDOW_SIZE : SIZE),
    direction: 'up',
    className: 'keypad-popup',
    chevronClassName: 'keypad-popup-chevron',
    onClose() {
      view.removeSubView(keypad);
      onClose();
    },
  });
  const init = { dtmf: true, psp: false, sendTone: (tone: string) => sendTone(callOf(), tone) };
  const keypad = view.loadSubView('phonekeypad', init, createDiv(popup.popup));
  keypad.sendMessage({ name: 'setKeypadNumber', number: callOf()?.getSentDtmf() });
  return popup;
}
