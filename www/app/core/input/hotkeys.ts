/** The desktop host's global keys. */
export interface HotkeyService {
  hotkeyData?: Record<string, HotkeyEntry>;
  formatSequence?(sequence: string): Node;
  /** Settles when the user has pressed the new keys. */
  recordHotkey?(id: string): PromiseLike<unknown>;
  onStart(clean: boolean): void;
  registerHotkeyHandler(handler: HotkeyHandler): void;
  unregisterHotkeyHandler(handler: HotkeyHandler): void;
  bindEvent(name: string, on: boolean): void;
}

export interface HotkeyEntry {
  hide?: boolean;
  /** The user's own. */
  sequence?: string;
  defaultSequence?: string;
  /** The default was taken away. */
  ignoredDefault?: boolean;
}

export type HotkeyHandler = (message: { name: string }) => void;
