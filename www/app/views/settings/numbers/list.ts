import { on } from '../../../core/bus.ts';
import { ce, createDiv } from '../../../core/dom/elements.ts';
import { kivo } from '../../../core/kivo.ts';
import { Locale } from '../../../core/locale.ts';
import { LOG } from '../../../core/log.ts';
import { nullFunc } from '../../../core/namespace.ts';
import { alt } from '../../../core/tracing/usage-metrics.ts';
import type { JSView } from '../../../core/view/view.ts';
import type { Destination } from '../../../server/user/numbers/destination-record.ts';
import { USER } from '../../../server/user/index.ts';
import { button } from '../../../widgets/button.ts';
import { Chooser } from '../../../widgets/dialogs/chooser.ts';
import { iconElement, type IconName } from '../../../widgets/icon.ts';
import { stdHeader } from '../../header/std-header.ts';
import { DeleteMode } from '../../parts/delete-mode.ts';
import { PageActions } from '../../parts/page-actions.ts';
import { drawEmptyPage } from '../../parts/empty-page.ts';
import { showSubPage } from '../builder/render.ts';
import { showAddDialog } from './add.ts';
import { exchangeNow } from './exchange.ts';
import { removeNumbers } from './remove.ts';
import { listedNumbers, shownNumber } from './rules.ts';

const icons: Partial<Record<string, IconName>> = {
  SoftPhone: 'headset',
  DeskPhone: 'desk-phone',
  ctiDevice: 'desk-phone',
  Voicemail: 'voicemail',
};

/** The user's phones, and the numbers that they have added. */
export function viewmyNumbers(view: JSView): void {
  const { S } = Locale;
  LOG.d('App', 'User navigated to My numbers view');
  kivo.logCheckpoint(alt.checkpoint.ViewMyNumbers);
  const frame = createDiv(stdHeader(view, { title: S.MyNumbers }).container, 'row-list my-numbers');
  const scroller = createDiv(frame, 'row-list-scroller touch-scrolling');
  scroller.tabIndex = -1;
  const marks = createDiv(scroller, 'slide-bar');
  const chooser = new Chooser<Destination>(ce('ul', 'row-list-rows', '', scroller), []);
  const empty = createDiv(scroller, 'row-list-empty');
  const addBar = createDiv(frame, 'status-buttons');
  new button(S.AddNumber, 'add', addBar, showAddDialog, true);
  drawEmptyPage(empty, 'call', S.NoNumbers, '');

  const deleting = new DeleteMode(
    view,
    { chooser, marks, frame, setEditing: (isEditing) => (addBar.hidden = isEditing) },
    {
      draw,
      question: ({ length }) => (length > 1 ? S.DeleteNumbers : S.DeleteNumber),
      remove: removeNumbers,
    },
  );
  const actions = new PageActions(view, {
    actions: () => [
      { label: S.New, icon: 'add', fn: showAddDialog },
      ...(chooser.list.length > 0
        ? [{ label: S.Delete, icon: 'delete' as const, fn: () => deleting.enter() }]
        : []),
    ],
  });

  chooser.el.ariaLabel = S.MyNumbers;
  chooser.alwaysSelect = true;
  chooser.allowClick = () => !deleting.isActive;
  chooser.itemRenderFunc = drawRow;
  chooser.selectHandler = (index) => {
    const msg = { selectedItem: chooser.list[index]!, allItems: chooser.list };
    const options = { origin: { el: kivo.app.pages.originEl } };
    showSubPage(view, { view: 'editMyNumbers', msg }, { options });
  };

  function draw(): void {
    const numbers = listedNumbers(USER.getDestinationList() ?? [], exchangeNow());
    USER.sortDestinations(numbers);
    chooser.list = numbers;
    chooser.fill('my-number');
    empty.hidden = numbers.length > 0;
    actions.update();
  }

  function load(): void {
    USER.getDestinations(true).then(() => deleting.redraw(), nullFunc);
  }

  on('userModel', ({ type }) => type === 'destinations' && deleting.redraw(), view.signal);
  on('refreshDestination', load, view.signal);
  draw();
  actions.show();
  load();
}

function drawRow(row: HTMLElement, destination: Destination): void {
  createDiv(row, 'status-sign').append(iconElement(icons[destination.type ?? ''] ?? 'call'));
  const texts = createDiv(row, 'settings-label');
  createDiv(texts, 'myNumber-numberLabel width-constrained-1-h', destination.label);
  createDiv(texts, 'myNumber-numberValue width-constrained-1-h', shownNumber(destination, exchangeNow()));
  row.append(iconElement('chevron-right'));
}
