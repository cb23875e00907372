import { PHONE_UI } from '../../../calls/dial/phone-ui.ts';
import { addClass, ce } from '../../../core/dom/elements.ts';
import { handleClick, handleEvent } from '../../../core/dom/events.ts';
import { isKeyPress } from '../../../core/input/gestures.ts';
import { isLatePress } from '../../../core/input/late-press.ts';
import { kivo } from '../../../core/kivo.ts';
import { Locale } from '../../../core/locale.ts';
import { IS_DESKTOP_CLIENT } from '../../../core/platform.ts';
import { slots } from '../../../core/slots.ts';
import { asTyped } from '../../../core/text/phone-text.ts';
import { autoDismissToast } from '../../../widgets/notices/notices.ts';
import type { Display, KeypadFrame } from './display.ts';

/** What keys do, on the screen and on a keyboard. */
export interface Keys {
  enter(text: string): void;
  /** A key with a second character is held. `isEntered`: its first one stands in the field by this press. */
  hold(first: string, second: string, isEntered: boolean): void;
  deleteBack(): void;
  dial(): void;
}

const SECOND_CHARACTERS: Record<string, string> = { '0': '+', '*': ',' };

/** As a part of the window's width. Nearer to the edges, a touch may be the start of a swipe. */
const EDGE = 0.15;

/** A phone's keys answer as soon as they are touched. */
export function wireKeys({ kpdContainer }: KeypadFrame, keys: Keys): void {
  for (const key of kpdContainer.querySelectorAll<HTMLButtonElement>('.kpd-key')) {
    const { value } = key;
    let isEntered = false;
    handleEvent(key, 'pointerdown', ({ clientX }) => {
      const isInside = clientX >= kivo.v.w * EDGE && clientX <= kivo.v.w * (1 - EDGE);
      isEntered = !IS_DESKTOP_CLIENT && isInside && !isLatePress(key);
      if (isEntered) keys.enter(value);
    });
    handleClick(key, ({ gesture }) => (!isEntered || isKeyPress(gesture.srcEvent)) && keys.enter(value));
    handleEvent(key, 'hold', () => keys.hold(value, SECOND_CHARACTERS[value] ?? '', isEntered));
    handleEvent(key, 'contextmenu', (event) => event.preventDefault());
  }
}

/** Gives a desktop's field the focus, for what is pasted and typed. The field itself keeps nothing of that. */
export function wireKeyboard(frame: KeypadFrame, display: Display, keys: Keys): void {
  addClass(frame.display, 'digit-display-noneditable');
  const input = ce('input', 'digit-display digit-display-input mousetrap', '', frame.displayHolder);
  input.ariaLabel = Locale.S.Dialpad;
  input.autocomplete = 'off';
  input.inputMode = 'none';
  const focus = () => input.focus({ preventScroll: true });
  focus();
  handleClick(frame.wrapper, ({ gesture }) => isKeyPress(gesture.srcEvent) || focus());
  handleEvent(input, 'input', () => (input.value = ''));
  handleEvent(input, 'paste', (event) => {
    event.preventDefault();
    event.stopPropagation();
    const text = asTyped(event.clipboardData?.getData('text/plain') ?? '')
      .trim()
      .toLowerCase();
    if (PHONE_UI.isValidDialString(text)) keys.enter(text);
    else autoDismissToast(Locale.S.InvalidDialstringPaste);
  });
  // A host's hot-key service sends the keys as messages.
  if (slots.HOTKEY) return;
  display.hasCaret = true;
  handleEvent(frame.wrapper, 'keydown', (event) => {
    const isOnButton = event.key === 'Enter' && event.target !== input;
    const act =
      event.ctrlKey || event.metaKey || isOnButton ? undefined : actionOf(characterOf(event), display, keys);
    if (!act) return;
    event.preventDefault();
    act();
  });
}

/** Where Japanese and US keyboards have signs. What else lies there on either can't be dialled. */
const SIGNS: Record<string, string> = {
  Comma: ',',
  NumpadAdd: '+',
  NumpadMultiply: '*',
  'Shift+Digit3': '#',
  'Shift+Digit8': '*',
  'Shift+Equal': '+',
  'Shift+Quote': '*',
  'Shift+Semicolon': '+',
};

/** What the key stands for. While an input method takes it, only its place tells. */
function characterOf({ key, code, shiftKey }: KeyboardEvent): string {
  if (key !== 'Process') return asTyped(key);
  const place = shiftKey ? `Shift+${code}` : code;
  return SIGNS[place] ?? /^(?:Digit|Numpad)(\d)$/.exec(place)?.[1] ?? '';
}

function actionOf(key: string, display: Display, keys: Keys): (() => void) | undefined {
  if (/^[\d*#+,]$/.test(key)) return () => keys.enter(key);
  const { caret } = display.field;
  const actions: Record<string, () => void> = {
    Backspace: keys.deleteBack,
    Enter: keys.dial,
    ArrowLeft: () => display.moveCaret(caret - 1),
    ArrowRight: () => display.moveCaret(caret + 1),
    Home: () => display.moveCaret(0),
    End: () => display.moveCaret(Infinity),
  };
  return actions[key];
}
