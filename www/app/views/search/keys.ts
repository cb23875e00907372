import { handleEvent } from '../../core/dom/events.ts';
import { isComposing } from '../../core/input/composing.ts';
import type { HotkeyHandler } from '../../core/input/hotkeys.ts';
import { slots } from '../../core/slots.ts';

/** What the keys can do, by the names that a host's hot-key service gives. */
export type Commands = Record<
  `searchAll${'NavUp' | 'NavDown' | 'Enter' | 'Chat' | 'Call' | 'Close' | 'Clear' | 'Focus'}`,
  () => void
>;

const keys: Partial<Record<string, keyof Commands>> = {
  ArrowUp: 'searchAllNavUp',
  ArrowDown: 'searchAllNavDown',
  Enter: 'searchAllEnter',
  Escape: 'searchAllClose',
};

/** With a host's hot-key service, only that delivers. Without, the page listens itself for the keys that it wants. */
export function hearKeys(
  commands: Commands,
  wants: (event: KeyboardEvent) => boolean,
  signal: AbortSignal,
): void {
  const { HOTKEY } = slots;
  if (HOTKEY) {
    const handler: HotkeyHandler = ({ name }) => {
      if (Object.hasOwn(commands, name)) commands[name as keyof Commands]();
    };
    HOTKEY.registerHotkeyHandler(handler);
    signal.addEventListener('abort', () => HOTKEY.unregisterHotkeyHandler(handler));
    return;
  }
  const onKey = (event: KeyboardEvent) => {
    const command = keys[event.key];
    // A menu or a dialog over the search has keys of its own.
    const isCovered = (event.target as Element).closest('dialog, [popover]');
    if (isCovered || isComposing(event) || !wants(event) || !command) return;
    event.preventDefault();
    event.stopPropagation();
    commands[command]();
  };
  handleEvent(document, 'keydown', onKey, { capture: true, signal });
}
