import { slots } from '../../core/slots.ts';

/** A page that talks to a frame in it leaves its listener in a slot. That ends when another page comes. */
export function endFrameListener(): void {
  if (slots.handler) window.removeEventListener('message', slots.handler);
  slots.handler = null;
}
