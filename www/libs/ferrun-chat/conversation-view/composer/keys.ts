import { isMobile } from '../../helpers/device.ts';
import { editLastOwnMessage } from '../sending/edit-last.ts';
import type { View } from '../state.ts';
import { isComposing } from '../../../../app/core/input/composing.ts';

const modifiers = ['Shift', 'Control', 'Alt', 'AltGraph', 'Meta', 'CapsLock'];

/**
 * Enter sends at its release, and only one that was pressed here: the Enter that confirms a dialog, picks from a
 * list or ends an input method's word may be released in the composer too. Who types fast presses the next
 * message's first key before that: it sends as well, or it would still get into this one.
 */
export function sendOnEnter(field: HTMLElement, send: () => void): void {
  let isArmed = false;
  field.addEventListener('keydown', (event) => {
    if (isArmed && event.key !== 'Enter' && !modifiers.includes(event.key)) {
      isArmed = false;
      return send();
    }
    if (event.key !== 'Enter' || event.defaultPrevented || isComposing(event)) return;
    if (!event.repeat) isArmed = !event.shiftKey;
    if (!event.shiftKey) event.preventDefault();
  });
  field.addEventListener('keyup', ({ key, shiftKey }) => {
    if (key !== 'Enter' && key !== 'Shift') return;
    if (key === 'Enter' && isArmed && !shiftKey) send();
    isArmed = false;
  });
  field.addEventListener('blur', () => (isArmed = false));
}

/** Page Up and Down scroll the list from anywhere; Arrow Up in the view edits the last own message. */
export function followPageKeys(view: View, root: HTMLElement): void {
  const { scrolling, composer, signal } = view;
  const press = (event: KeyboardEvent) => {
    const { key, target } = event;
    if (!['PageUp', 'PageDown', 'ArrowUp'].includes(key) || event.defaultPrevented || isComposing(event))
      return;
    if (!(target instanceof Element) || target.closest('[popover]') || document.querySelector('dialog:modal'))
      return;
    const isCovered = scrolling.scrollingContainer?.closest('[inert]');
    if (!scrolling.isVisible || isCovered || getComputedStyle(root).visibility === 'hidden') return;
    const isInside = root.contains(target);
    if (key !== 'ArrowUp') {
      if (isInside) event.preventDefault();
      return scrolling.scrollPage(scrolling.scrollingContainer!.clientHeight, key === 'PageDown');
    }
    const isInOtherField = target.matches('input, .edit-text-area');
    if (isInside && !isInOtherField && !composer.text && !view.selectMessagesMode)
      void editLastOwnMessage(view, event);
  };
  window.addEventListener('keydown', press, { signal });
}

/** A swipe from the list down onto the composer puts a phone's keyboard away. */
export function dismissKeyboardBySwipe(root: HTMLElement, field: HTMLElement): void {
  if (!isMobile()) return;
  let cameFromList = false;
  const move = ({ changedTouches: [touch] }: TouchEvent) => {
    const touched = touch && document.elementFromPoint(touch.clientX, touch.clientY);
    cameFromList ||= Boolean(touched?.closest('chat-item'));
    if (cameFromList && touched && field.contains(touched)) field.blur();
  };
  root.addEventListener('touchmove', move, { passive: true });
  root.addEventListener('touchend', () => (cameFromList = false));
}
