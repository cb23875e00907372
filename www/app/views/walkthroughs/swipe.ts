import { px, setClass } from '../../core/dom/elements.ts';
import { handleEvent } from '../../core/dom/events.ts';

/** How much of the layer's width a finger must cross to turn the page. */
const TURN_PART = 1 / 4;

/** Has the pages follow a finger, by the element's `--pulled`, and tells when it has turned one. */
export function followSwipes(element: HTMLElement, turn: (way: number) => void): void {
  let from: number | undefined;
  const pull = (distance?: number) => {
    setClass(element, 'pulled', distance !== undefined);
    element.style.setProperty('--pulled', px(distance ?? 0));
  };
  const end = ({ type, clientX }: PointerEvent) => {
    const distance = from !== undefined && type === 'pointerup' ? clientX - from : 0;
    from = undefined;
    pull();
    if (Math.abs(distance) > TURN_PART * element.clientWidth) turn(-Math.sign(distance));
  };
  handleEvent(element, 'pointerdown', ({ pointerType, clientX }) => {
    from = pointerType === 'mouse' ? undefined : clientX;
  });
  handleEvent(element, 'pointermove', ({ clientX }) => from !== undefined && pull(clientX - from));
  handleEvent(element, 'pointerup', end);
  handleEvent(element, 'pointercancel', end);
}
