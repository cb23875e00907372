import type { Icon } from '../icon.ts';

const GREY = 'greyed-out';
const PRESSED = 'pressed';

/** An entry of a pop-up list that can be switched off, or on like a button that stays down. */
export class PopupMenuItem {
  label: string;
  func: () => void;
  icon: Icon | undefined;
  customClass: string;
  closeOnSelect: boolean;
  disabled = false;
  active = false;
  isPressed = false;

  constructor(label: string, func: () => void, icon?: Icon, customClass = '', closeOnSelect?: unknown) {
    this.label = label;
    this.func = func;
    this.icon = icon;
    this.customClass = customClass;
    this.closeOnSelect = closeOnSelect === true;
  }

  enable(enabled: boolean): void {
    this.disabled = !enabled;
    this.setClass(GREY, !enabled);
  }

  pressed(pressed: boolean): void {
    this.isPressed = pressed;
    this.setClass(PRESSED, pressed);
  }

  private setClass(name: string, on: boolean): void {
    const others = this.customClass.split(/\s+/).filter((each) => each && each !== name);
    this.customClass = (on ? [...others, name] : others).join(' ');
  }
}
