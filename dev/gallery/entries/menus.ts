/*
 * Shows the pop-up lists that open from a button and the context menus that open on a row. The
 * menu contents are plain data, and choosing a row does no more than show a toast, close the list
 * or open a dialog. A pop-up is placed afresh from its button's position at each click, while a
 * context menu is set up once for its row and then shown with the event that asked for it.
 */
import { ce } from '../../../www/app/core/dom/elements.ts';
import { handleEvent } from '../../../www/app/core/dom/events.ts';
import { CustomContextMenu } from '../../../www/app/widgets/menus/context-menu.ts';
import { CustomContextMenuOptions } from '../../../www/app/widgets/menus/context-menu-options.ts';
import { DialogUtils } from '../../../www/app/widgets/dialogs/dialog-utils.ts';
import { InfoDialog } from '../../../www/app/widgets/dialogs/dialogs.ts';
import { PopupList } from '../../../www/app/widgets/menus/popup-list.ts';
import type { PopupItem } from '../../../www/app/widgets/menus/popup-row.ts';
import { opener, section } from '../parts.ts';
import type { Entry } from './index.ts';

/**
 * Returns a function instead of showing the toast, so that the tables below can be built without
 * setting anything off.
 */
const say = (text: string) => () => DialogUtils.autoDismissToast(text);

/**
 * Marks the first name as the device in use, so the order of the names decides it.
 */
const devices = (names: string[]) =>
  names.map((label, index) => ({ label, inUse: index === 0, func: say(label) }));

/**
 * Covers the kinds of row: plain, with a second line, disabled, and with a submenu. The rows with
 * a submenu have no function of their own; the devices inside them do.
 */
const items: PopupItem[] = [
  { label: 'Transfer', icon: 'transfer', func: say('Transfer'), disabled: false },
  { label: 'Add people', icon: 'conference', func: say('Add people'), disabled: false },
  {
    label: 'Record',
    icon: 'record',
    secondaryLabel: 'Everybody hears a tone',
    func: say('Record'),
    disabled: false,
  },
  { label: 'Park the call', icon: 'call-park', disabled: true },
  {
    label: 'Microphone',
    icon: 'mute',
    subMenuOptions: devices(['Headset', 'Built-in microphone of this very long computer name', 'Camera']),
  },
  { label: 'Loudspeaker', icon: 'speaker', subMenuOptions: devices(['Headset', 'Built-in']) },
];

/**
 * The first row is a heading, and the others are choices that close the list without calling
 * anything.
 */
const ways: PopupItem[] = [
  { label: 'Answer with', titleItem: true },
  { label: 'This computer', selected: true, closeOnSelect: true },
  { label: 'Desk phone', closeOnSelect: true },
  { label: 'Mobile', closeOnSelect: true },
];

/** Opens at the button, above or below it. */
function openAt(button: HTMLElement, list: PopupItem[]): void {
  // Measured at the click, since the button may have moved by scrolling. A button at left 100 with
  // width 80, top 200 and bottom 232 gives the middle 140, with 194 as the edge for a list above
  // it and 238 for one below.
  const { left, width, top, bottom } = button.getBoundingClientRect();
  PopupList(left + width / 2, { up: top - 6, down: bottom + 6 }, list, { w: 260 });
}

export const menus: Entry[] = [
  {
    name: 'menus',
    title: 'Menus',
    show(stage) {
      const lists = section(stage, 'Pop-up lists', 'Above or below their button, as there is room.');
      // The button is used inside its own callback, which is fine because that runs only after the
      // constant has been set.
      const more = opener(lists, 'More', () => openAt(more, items));
      const answer = opener(lists, 'Answer with', () => openAt(answer, ways));
      // Sixty rows, “Device 1” to “Device 60”, show how a list copes when it has far more than a
      // few.
      const many = opener(lists, 'Very many', () => {
        const list = Array.from({ length: 60 }, (_, index) => ({
          label: `Device ${index + 1}`,
          closeOnSelect: true,
        }));
        openAt(many, list);
      });

      const note = 'Right-click a row, hold it, or press the menu key on it.';
      const rows = section(stage, 'Context menus', note);
      for (const name of ['Ana Reyes', 'Tom Hale', 'Sales']) {
        const row = ce('button', 'button', name, rows);
        const menu = new CustomContextMenu();
        const { call, chat, email, remove, edit } = CustomContextMenuOptions;
        menu.setUpContextMenu(
          [
            { optionType: call, label: `Call ${name}`, icon: 'call', fn: say('Call') },
            { optionType: chat, label: 'Chat', icon: 'chat', fn: say('Chat') },
            { optionType: email, label: 'E-mail', icon: 'mail', fn: say('E-mail'), disabled: true },
          ],
          [
            { optionType: edit, label: 'Edit', icon: 'edit', fn: say('Edit') },
            {
              optionType: remove,
              label: 'Delete',
              icon: 'delete',
              // Only asks; no answer is handled here, so the row stays.
              fn: () => new InfoDialog('Delete Confirmation', `Do you want to delete ${name}?`),
            },
          ],
          'Contact',
        );
        handleEvent(row, 'contextmenu', (event) => {
          // Keeps the browser's own menu from opening as well.
          event.preventDefault();
          menu.show(event);
        });
      }
    },
  },
];
