import { createDiv, setClass } from '../../../core/dom/elements.ts';
import { Locale, type TextKey } from '../../../core/locale.ts';
import { FlexButton } from '../../../widgets/flex-button.ts';
import type { IconName } from '../../../widgets/icon.ts';
import { PopupList, type ListPopup } from '../../../widgets/menus/popup-list.ts';
import type { PopupItem } from '../../../widgets/menus/popup-row.ts';
import { arrange } from '../../parts/row-list.ts';
import type { ControlKey, Controls } from './controls.ts';

const looks: Record<ControlKey, { text: TextKey; icon: IconName; pressedIcon?: IconName }> = {
  share: { text: 'Share', icon: 'share-screen' },
  keypad: { text: 'Dialpad', icon: 'keypad' },
  end: { text: 'ExitMeet', icon: 'hang-up' },
  handoff: { text: 'Handoff', icon: 'call-forward' },
  join: { text: 'Join', icon: 'headset' },
  mute: { text: 'Mute', icon: 'mute', pressedIcon: 'mute-filled' },
  speaker: { text: 'Speaker', icon: 'speaker' },
  more: { text: 'More', icon: 'more' },
};

const MENU_WIDTH = 215;
/** A menu points this far into its button. */
const MENU_DIP = 5;

/** The round buttons at the foot of the meeting screen. They show states, and decide nothing. */
export class MeetButtons {
  private readonly row: HTMLElement;
  private readonly buttons = new Map<ControlKey, FlexButton>();
  private readonly actions: Record<Exclude<ControlKey, 'more'>, () => unknown>;
  private controls: Controls | undefined;
  private menu: ListPopup | undefined;

  constructor(container: HTMLElement, actions: MeetButtons['actions']) {
    this.row = createDiv(container, 'flex-btn-row');
    this.actions = actions;
  }

  /** The button for the key. It is made once, and so keeps the focus when the row changes around it. */
  buttonFor(key: ControlKey): FlexButton {
    let button = this.buttons.get(key);
    if (!button) {
      button = new FlexButton(`meet-${key}`, '', () => this.press(key));
      button.addLabel('', 'meet');
      button.lbl!.ariaHidden = 'true';
      setClass(button.cont, 'end', key === 'end');
      this.buttons.set(key, button);
    }
    return button;
  }

  show(controls: Controls): void {
    this.controls = controls;
    const { row, allowed, active, endings } = controls;
    for (const key of row) {
      const button = this.buttonFor(key);
      const { text, icon, pressedIcon = icon } = looks[key];
      const label = Locale.S[key === 'end' && endings.includes('all') ? 'DavavaMeetEndMeet' : text];
      button.setIcon(active[key] ? pressedIcon : icon);
      button.editLabel(label);
      button.picture.ariaLabel = label;
      button.cont.ariaHasPopup = key === 'more' || (key === 'end' && endings.length > 1) ? 'menu' : null;
      button.enable(allowed[key]);
      if (active[key] !== undefined) button.pressed(active[key]);
    }
    arrange(
      this.row,
      row.map((key) => this.buttonFor(key).cont),
    );
  }

  openMenu(key: ControlKey, items: PopupItem[]): void {
    const { left, width, top } = this.buttonFor(key).cont.getBoundingClientRect();
    const options = { direction: 'up', w: MENU_WIDTH, onClose: () => (this.menu = undefined) } as const;
    this.menu = PopupList(left + width / 2, top + MENU_DIP, items, options);
  }

  closeMenu(): void {
    this.menu?.close();
  }

  private press(key: ControlKey): void {
    if (key !== 'more') return void this.actions[key]();
    const { more, allowed } = this.controls!;
    const itemFor = (each: ControlKey): PopupItem => ({
      label: Locale.S[looks[each].text],
      icon: looks[each].icon,
      disabled: !allowed[each],
      customClass: allowed[each] ? '' : 'greyed-out',
      func: () => this.press(each),
    });
    this.openMenu(key, more.map(itemFor));
  }
}
