/*
 * Lets the user call up toasts and tooltips from buttons. Toasts are made at the click, whereas
 * tooltips are attached once when the entry is drawn and their buttons do nothing when pressed.
 */
import { createDiv } from '../../../www/app/core/dom/elements.ts';
import { addSpinner } from '../../../www/app/core/dom/spinners.ts';
import { autoDismissToast, extendedDismissToast } from '../../../www/app/widgets/notices/notices.ts';
import { Tooltip } from '../../../www/app/widgets/notices/tooltip.ts';
import { opener, section } from '../parts.ts';
import type { Entry } from './index.ts';

/**
 * The sentence ends with a space, so that its three copies don't run into each other.
 */
const long =
  'The call could not be transferred: the colleague that you chose has forwarded all calls. '.repeat(3);

export const notices: Entry[] = [
  {
    name: 'toasts',
    title: 'Toasts',
    show(stage) {
      const short = section(stage, 'Short', 'They go by themselves, or at a tap, all together.');
      opener(short, 'Copied', () => autoDismissToast('Copied to the clipboard'));
      opener(short, 'A long one', () => autoDismissToast(long, 4000));

      const longer = section(stage, 'With more than a text', 'They stay for ten seconds.');
      opener(longer, 'Dialling', () => {
        // Made anew at each click, because an element can stand in only one place and an earlier
        // toast may still hold its own. It has no parent until the toast takes it.
        const waiting = createDiv(null);
        addSpinner(waiting);
        extendedDismissToast('Dialling Ana Reyes …', waiting);
      });
    },
  },
  {
    name: 'tooltips',
    title: 'Tooltips',
    show(stage) {
      const row = section(stage, 'Tooltips', 'Rest on a button, or go through them with the Tab key.');
      // The constant assertion keeps the four words as literal types, where a plain array would
      // widen them to string.
      for (const direction of ['up', 'down', 'left', 'right'] as const) {
        Tooltip.addTooltip(
          opener(row, direction, () => {}),
          `Opens ${direction}`,
          direction,
        );
      }
      Tooltip.addTooltip(
        opener(row, 'A long text', () => {}),
        'Leave the conference, the others go on talking',
      );
    },
  },
];
