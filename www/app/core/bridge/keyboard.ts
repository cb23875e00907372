import { isDesktopHost, quendar } from './shell.ts';

/** The soft keyboard, which the desktop host doesn't have. */
export const keyboard = {
  softKeyboardShowing: (): boolean => !isDesktopHost() && quendar().softKeyboardShowing(),
  /** Takes one of the `KEYBOARD_…` modes. */
  setSoftKeyboardResizeMode(mode = 0): void {
    if (!isDesktopHost()) quendar().setSoftKeyboardResizeMode(mode);
  },
  hideSoftKeyboard(): void {
    if (!isDesktopHost()) quendar().hideSoftKeyboard();
  },
};
