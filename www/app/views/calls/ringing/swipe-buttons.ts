import { createDiv, setClass } from '../../../core/dom/elements.ts';
import { handleEvent } from '../../../core/dom/events.ts';
import { isKeyPress } from '../../../core/input/gestures.ts';
import { Locale } from '../../../core/locale.ts';
import { customButtonTable } from '../../../widgets/custom-button.ts';
import type { IconName } from '../../../widgets/icon.ts';
import { CustomButtonWithPopup } from '../../../widgets/menus/popup-button.ts';
import { dress, type ButtonSet, type RingingActions } from './button-set.ts';

/** In per cent of the halo's radius: how far the finger has to go. */
const FULL = 71.8;
/** In ms: how long the halo shows which way to go to somebody who has only tapped. */
const HINT = 1500;

/** Buttons that a pocket can't press: each is drawn out to the edge of its halo. */
export function swipeButtons(area: HTMLElement, actions: RingingActions): ButtonSet {
  const { Accept, Decline, Mute, DeclineWithMessage } = Locale.S;
  const table = new customButtonTable([1, 1], area, 'swipe-set');
  const answer = swipeButton('call-filled', Accept, 'go', () => actions.answer());
  const decline = swipeButton('hang-up', Decline, 'end', () => actions.decline());
  const message = swipeButton('chat-filled', DeclineWithMessage, 'swipe-message', () => actions.chatBack());
  table.addCustomButton(answer);
  table.addCustomButton(decline);
  area.append(message.wrapper);
  return {
    update({ isACD, canChatBack, isAnswerBlocked, isAnswering }) {
      decline.primaryDescription!.textContent = isACD ? Mute : Decline;
      setClass(message.wrapper, 'withheld', !canChatBack);
      answer.enable(!isAnswerBlocked);
      for (const other of [decline, message]) other.enable(!isAnswering);
    },
  };
}

function swipeButton(image: IconName, label: string, className: string, act: () => void) {
  const button = new CustomButtonWithPopup(null, null, '', { primaryDescription: label, caret: false });
  const { wrapper, background } = button;
  dress(button, image, `swipe-button ${className}`);
  const halo = createDiv(background, 'swipe-halo');
  /** Where the button lay when the finger came down. */
  let centre: { x: number; y: number } | undefined;
  let hint: ReturnType<typeof setTimeout> | undefined;

  const draw = (on: boolean, fill = 0) => {
    clearTimeout(hint);
    if (!on) centre = undefined;
    setClass(wrapper, 'swiping', on);
    halo.style.setProperty('--fill', `${fill}%`);
  };
  handleEvent(background, 'pointerdown', ({ pointerId }) => {
    if (!button.enabled) return;
    background.setPointerCapture(pointerId);
    const { x, y, width, height } = background.getBoundingClientRect();
    centre = { x: x + width / 2, y: y + height / 2 };
    draw(true);
  });
  handleEvent(background, 'pointermove', ({ clientX, clientY }) => {
    if (!centre) return;
    const distance = Math.hypot(clientX - centre.x, clientY - centre.y);
    const fill = (100 * distance) / (halo.offsetWidth / 2);
    draw(fill < FULL, fill);
    if (fill >= FULL) act();
  });
  handleEvent(background, 'pointercancel', () => draw(false));
  handleEvent(background, 'pointerup', () => {
    if (!centre) return;
    centre = undefined;
    draw(true);
    hint = setTimeout(() => draw(false), HINT);
  });
  // Keyboards and screen readers can't swipe.
  handleEvent(wrapper, 'click', (event) => isKeyPress(event) && button.enabled && act());
  return button;
}
