/*
 * Draws two gallery entries of form widgets, each widget put into one fixed state such as filled,
 * invalid, disabled or dragged part of the way. A show call fills the stage section by section and
 * keeps nothing afterwards. Both entries work without a server, since their values are written
 * here and their callbacks do nothing. Only the second entry needs the signal, because its call
 * timers have to be stopped when the entry closes.
 */
import { createDiv } from '../../../www/app/core/dom/elements.ts';
import { CallTimer } from '../../../www/app/widgets/call-timer.ts';
import { dropdown } from '../../../www/app/widgets/menus/dropdown.ts';
import { Input } from '../../../www/app/widgets/input.ts';
import { ProgressBar } from '../../../www/app/widgets/progress-bar.ts';
import { SearchBox } from '../../../www/app/widgets/search-box.ts';
import { Toggle } from '../../../www/app/widgets/toggle.ts';
import { section } from '../parts.ts';
import type { Entry } from './index.ts';

/**
 * The order matters, because the dropdowns below choose by index from zero: 8 is “Lunch”. A very
 * long name and a right-to-left one are among them to strain the rows.
 */
const statuses = [
  'Available',
  'Busy',
  'Out of office',
  'Working from home until the end of the month, with the calls on the mobile',
  'خارج المكتب',
  'Do not disturb',
  'In a meeting',
  'On the road',
  'Lunch',
  'Reception',
  'Night service',
].map((name) => ({ name }));

/** A place as wide as a field in a dialog. */
const place = (parent: HTMLElement) => createDiv(parent, 'gallery-field');

export const fields: Entry[] = [
  {
    name: 'fields',
    title: 'Fields',
    show(stage) {
      const texts = section(stage, 'Texts', 'The label makes room for the text.');
      new Input(place(texts), '', 'Name');
      new Input(place(texts), '', 'Department').setValue('Sales');
      const wrong = new Input(place(texts), '', 'Extension', 5);
      wrong.setValue('31x');
      wrong.setInvalid(true);
      new Input(place(texts), '', 'A label that is far too long for the field in which it stands');
      const fixed = new Input(place(texts), '', 'Server');
      fixed.setValue('pbx.example.com');
      fixed.setDisabled(true);

      const search = section(stage, 'Search and filter');
      new SearchBox(place(search)).setPlaceholder('Search');
      new SearchBox(place(search), 'Ann');
      new SearchBox(place(search), '', false, false, true).setPlaceholder('Filter');

      const choices = section(stage, 'Choices');
      // The spread gives the dropdown an array of its own, so that reordering it would not disturb
      // the others; the name objects inside are still shared. The index -1 matches no option, so
      // the text passed beside it is a prompt and not a status.
      new dropdown('Choose a status', place(choices)).updateOptions([...statuses], -1, 'Choose a status');
      const link = { title: 'Manage statuses', callBack: () => {} };
      new dropdown('Status', place(choices), undefined, link).updateOptions([...statuses], 8, 'Lunch');
      // The slice keeps indexes 0 to 3, and so still includes the very long name.
      new dropdown('Status', place(choices), undefined, null, { openUpward: true }).updateOptions(
        statuses.slice(0, 4),
        0,
        'Opens upward',
      );
      const resting = new dropdown('Status', place(choices));
      resting.updateOptions([...statuses], 0, 'Available');
      resting.disable(true);
    },
  },
  {
    name: 'switches',
    title: 'Switches and bars',
    show(stage, signal) {
      const row = section(stage, 'Switches');
      row.style.columnGap = 'var(--space-12)';
      // A switch without a text beside it has no name for a screen reader, so one is set on its
      // outer element.
      new Toggle(row).outer.ariaLabel = 'Softphone';
      new Toggle(row, null, '', '', '', { checked: true }).outer.ariaLabel = 'Softphone';
      new Toggle(row, null, '', 'Off', 'On');
      new Toggle(row, null, '', '', 'Ring my mobile as well', { checked: true });
      const resting = new Toggle(row, null, '', '', '', { checked: true });
      resting.outer.ariaLabel = 'Softphone';
      resting.enable(false);
      const large = new Toggle(row);
      large.outer.ariaLabel = 'Softphone';
      large.setHeight(30);

      const bars = section(stage, 'Progress', 'The second one can be dragged, or moved by the arrow keys.');
      new ProgressBar(place(bars)).set(0.4);
      const player = new ProgressBar(place(bars), '', () => {});
      // The assertion relies on a bar that was given a callback having a slider; without one this
      // line would throw.
      player.slider!.ariaLabel = 'Position';
      player.set(0.25);

      const times = section(stage, 'Time in a call');
      for (const seconds of [65, 3725]) {
        const timer = new CallTimer(times);
        // Start takes a moment in milliseconds, so the call is dated back: 3725 seconds ago is 1
        // hour, 2 minutes and 5 seconds, while 65 stays under the hour.
        timer.start(Date.now() - seconds * 1000);
        signal.addEventListener('abort', () => timer.stop());
      }
    },
  },
];
