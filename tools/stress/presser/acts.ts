/*
 * Performs one act on an element with synthetic input, synchronously, so the caller has to wait
 * for the effects. Clicks, context menus and hovering become DOM events at the element's middle,
 * while holds and swipes go through `sendGesture`. Typing edits the focused field instead.
 */
import { direction, sendGesture } from '../../../www/app/core/input/gestures.ts';
import { hitOf, middleOf, type Act } from './targets.ts';

function mouse(element: Element, name: string, bubbles = true): void {
  const { x: clientX, y: clientY } = middleOf(element);
  const Kind = name.startsWith('pointer') ? PointerEvent : MouseEvent;
  element.dispatchEvent(
    new Kind(name, { clientX, clientY, bubbles, cancelable: true, composed: true, view: window }),
  );
}

function gesture(element: Element, name: 'hold' | 'dragxstart' | 'drag' | 'dragend', deltaX = 0): void {
  const { x, y } = middleOf(element);
  const center = { x: x + deltaX, y };
  const place = { clientX: center.x, clientY: y };
  sendGesture(element, name, {
    center,
    deltaX,
    deltaY: 0,
    distance: Math.abs(deltaX),
    direction: deltaX < 0 ? direction.left : direction.right,
    velocityY: 0,
    pointers: [place],
    srcEvent: new MouseEvent('mousemove', place),
    preventDefault() {},
  });
}

/** Over most of the row's width, which is enough to trigger the action. */
function swipe(element: Element, way: 1 | -1): void {
  // Signed: swiping left over 400 px drags to -120, -240 and -360, then ends at -360.
  const width = way * element.clientWidth;
  gesture(element, 'dragxstart', way * 12);
  for (const part of [0.3, 0.6, 0.9]) gesture(element, 'drag', part * width);
  gesture(element, 'dragend', 0.9 * width);
}

function type(element: HTMLElement): void {
  const text = element.matches('[type=tel], [inputmode=numeric]') ? '2002' : 'bob';
  element.focus();
  // Selecting first lets the insertion replace old text; the command also fires the input event
  // that `overhear` notes.
  document.execCommand('selectAll');
  document.execCommand('insertText', false, text);
}

/** The events that the gesture recogniser and the browser would report. Real touches would take their time. */
export const acts: Record<Act, (element: HTMLElement) => void> = {
  // Starts at the innermost element hit, so the click bubbles up as a real one would; outside the
  // viewport nothing is hit.
  tap: (element) => mouse(hitOf(element) ?? element, 'click'),
  type,
  menu: (element) => mouse(element, 'contextmenu'),
  hold: (element) => gesture(element, 'hold'),
  // Enter events don't bubble in browsers either, so ancestors' listeners stay silent.
  hover: (element) => ['pointerenter', 'mouseenter'].forEach((name) => mouse(element, name, false)),
  'swipe left': (element) => swipe(element, -1),
  'swipe right': (element) => swipe(element, 1),
};
