import { build } from '../../core/build.ts';
import { on } from '../../core/bus.ts';
import { kivo } from '../../core/kivo.ts';

interface AppleShell {
  hideKeyboardAccessoryBar?(hides: boolean): void;
}

/**
 * How many conversations are open. They may lie on top of each other, and one that leaves ends after the next has
 * begun.
 */
let conversations = 0;

const hide = (hides: boolean) => (kivo as AppleShell).hideKeyboardAccessoryBar?.(hides);

/** iOS puts a bar for moving between fields above its keyboard. A conversation has one field, and needs the room. */
export function hideAccessoryBar(signal: AbortSignal): void {
  if (!build.ios) return;
  conversations++;
  hide(true);
  on('menuOpening', () => hide(false), signal);
  on('menuClosing', () => hide(true), signal);
  signal.addEventListener('abort', () => hide(--conversations > 0));
}
