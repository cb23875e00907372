/*
 * Shows the list widgets at work on one set of made-up people: choosing, tabs, deleting, swiping
 * and paging. The lists are all built by the same helper, which gives a chooser its row renderer
 * and fills it. The other widgets are then laid over the finished rows, so a list has to be filled
 * before its marks or swipe gestures are attached. Nothing done here reaches the shared names, and
 * opening the entry again starts afresh.
 */
import { ce, createDiv } from '../../../www/app/core/dom/elements.ts';
import { setContactColor } from '../../../www/app/core/text/names.ts';
import { button } from '../../../www/app/widgets/button.ts';
import { Chooser } from '../../../www/app/widgets/dialogs/chooser.ts';
import { DeleteSlider } from '../../../www/app/widgets/swiping/delete-slider.ts';
import { imageBlock } from '../../../www/app/items/person/image-block.ts';
import { autoDismissToast } from '../../../www/app/widgets/notices/notices.ts';
import { PageSlider } from '../../../www/app/widgets/swiping/page-slider.ts';
import { SwipeGesture } from '../../../www/app/widgets/swiping/swipe-gesture.ts';
import { TabbedPage } from '../../../www/app/widgets/tabs.ts';
import { section } from '../parts.ts';
import type { Entry } from './index.ts';

const names = [
  'Ann Reed',
  'Bob Hale',
  'Carla Mendes',
  'Dev Patel',
  'Elin Strand',
  'فريد أميني',
  'Grace Okoro-Whitfield of the Department for Long Names',
  'Hugo Laurent',
  'Iris Novák',
  'Jonas Weber',
];

/** A page of the app in small, as wide as its list. */
const frame = (parent: HTMLElement) => createDiv(parent, 'gallery-frame');

/**
 * Draws one row: the initials on a coloured ground, then the name. The colour comes from the
 * length of the name, so it is the same at each drawing, and “Ann Reed” and “Bob Hale”, both 8
 * long, share one.
 */
function drawPerson(row: HTMLElement, name: string): void {
  const line = createDiv(row, 'gallery-line');
  const block = new imageBlock(line);
  block.setInitialsBackgroundColor(setContactColor(name.length));
  // Only the first two words count: “Grace Okoro-Whitfield of the …” gives “GO”. A name with a
  // double space would have an empty second part, which join turns into nothing.
  block.setInitialsText(
    name
      .split(' ', 2)
      .map((part) => part[0])
      .join(''),
  );
  block.setImage('');
  // The direction follows the text, so the Arabic name runs from right to left in a list that
  // otherwise runs from left to right.
  createDiv(line, 'width-constrained-1-h', name).dir = 'auto';
}

/**
 * The chooser gets a copy of the names, as several lists are made from them. The renderer is set
 * before fill, which makes the rows.
 */
function peopleList(parent: HTMLElement): Chooser<string> {
  const chooser = new Chooser(ce('ul', 'gallery-list', '', parent), [...names]);
  chooser.itemRenderFunc = drawPerson;
  chooser.fill('chooseritem');
  return chooser;
}

export const lists: Entry[] = [
  {
    name: 'lists',
    title: 'Lists and tabs',
    show(stage) {
      const row = section(stage, 'Choosing', 'One stop of the Tab key; arrows go through the rows.');
      peopleList(frame(row)).index = 2;
      const several = peopleList(frame(row));
      several.multi = true;
      // Chooses the indexes 0, 3, 6 and 9 of the ten rows.
      several.multiselect((index) => index % 3 === 0);

      const page = new TabbedPage(frame(section(stage, 'Tabs')));
      for (const name of ['All', 'Missed', 'Voicemail']) {
        createDiv(page.addTab(name), 'gallery-empty', `Nothing under “${name}” yet`);
      }
      // Tabs are numbered from zero in the order in which they were added, so the badges below go
      // to “Missed” and “Voicemail”.
      page.tabs.show(0);
      page.tabs.updateBadgeCount(1, 3);
      page.tabs.updateBadgeCount(2, 128);
    },
  },
  {
    name: 'editing',
    title: 'Deleting and swiping',
    show(stage) {
      const row = section(stage, 'Deleting', 'The marks delete, and “Cancel” brings everything back.');
      const outer = frame(row);
      const scroller = createDiv(outer, 'gallery-scroller');
      const chooser = peopleList(scroller);
      const marks = new DeleteSlider<string>(createDiv(scroller, 'slide-bar'));
      // The callback names the button that is still being made; that works because it runs only at
      // a click, when the constant is set.
      const edit = new button('Edit', 'edit', createDiv(row), () => marks.setActive(true, edit));
      // Finishing and cancelling both leave the editing state and refill the list. The deleted
      // items are read before the refill, and an empty list of them reads as “nobody”.
      marks.addFooter(outer, (done) => {
        marks.setActive(false, edit);
        if (done) autoDismissToast(`Deleted: ${marks.deletedItems().join(', ') || 'nobody'}`);
        marks.refill();
      });
      marks.fill(chooser, 65, 1, true, undefined, true);

      const swiped = section(stage, 'Swiping', 'To the left deletes, to the right calls.');
      for (const element of peopleList(frame(swiped)).elements) {
        new SwipeGesture(element).setupActions([
          {
            direction: 'left',
            label: 'Delete',
            defaultIcon: 'delete',
            activeIcon: 'delete',
            // Takes only the element off the page; the chooser is not told. Resolving done reports
            // that the action is over.
            fn: (done) => {
              element.remove();
              done.resolve();
            },
          },
          {
            direction: 'right',
            label: 'Call',
            defaultIcon: 'call',
            activeIcon: 'call-filled',
            fn: (done) => {
              autoDismissToast('Calling …');
              done.resolve();
            },
          },
        ]);
      }

      const pages = section(stage, 'Pages', 'They follow the finger.');
      const slider = new PageSlider(frame(pages));
      // The pages are made in advance inside the slider's own container, and the callback below
      // only looks them up. Its assertion holds for the indexes 0 to 2.
      const made = ['One', 'Two', 'Three'].map((text) => ({
        container: createDiv(slider.container, 'gallery-page', text),
      }));
      slider.setPages(made.length, 0, (index) => made[index]!);
      slider.start();
      new button('Next', 'chevron-right', createDiv(pages), () => slider.step(true));
      new button('Back', 'chevron-left', createDiv(pages), () => slider.step(false));
    },
  },
];
