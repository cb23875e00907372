/** The desktop host's global keys. */
export interface HotkeyService {
  onStart(clean: boolean): void;
  registerHotkeyHandler(handler: HotkeyHandler): void;
  unregisterHotkeyHandler(handler: HotkeyHandler): void;
  bindEvent(name: string, on: boolean): void;
}

export type HotkeyHandler = (message: { name: string }) => void;
