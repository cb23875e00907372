import { templates } from '../../../templates/templates.g.ts';
import { on } from '../../core/bus.ts';
import { ce, setClass } from '../../core/dom/elements.ts';
import { kivo } from '../../core/kivo.ts';
import { Locale } from '../../core/locale.ts';
import { alt } from '../../core/tracing/usage-metrics.ts';
import { sortStatusesAlphabetically } from '../../core/text/names.ts';
import { ViewUtils } from '../../core/view/view-utils.ts';
import type { JSView } from '../../core/view/view.ts';
import { STATUS } from '../../presence/status/index.ts';
import { blocksCalls, type DynamicStatus } from '../../presence/status/record.ts';
import { SETTINGS } from '../../server/settings/index.ts';
import { USER } from '../../server/user/index.ts';
import { button } from '../../widgets/button.ts';
import { Chooser } from '../../widgets/dialogs/chooser.ts';
import type { ContextAction } from '../../widgets/menus/context-menu.ts';
import { icon } from '../../widgets/icon.ts';
import { stdHeader } from '../header/std-header.ts';
import { DeleteMode } from '../parts/delete-mode.ts';
import { openEditor } from '../parts/list-buttons.ts';
import { PageActions } from '../parts/page-actions.ts';
import { drawEmptyPage } from '../parts/empty-page.ts';
import { isScheduled, removeStatuses } from './removal.ts';

const isEditable = (status: DynamicStatus): boolean => status.isEditable === true;
const mayAdd = (): boolean => SETTINGS.getAdminSettings().enableAddStatus !== false;

/** The user's statuses by name: to open, to add to, and to delete from. As a tab it has no header of its own. */
export function viewstatuses(view: JSView, { isTab = false }: { isTab?: boolean } = {}): void {
  const { container } = isTab ? view : stdHeader(view, { title: Locale.S.Status });
  const frame = ViewUtils.initElement(container, templates.statuses);
  kivo.logCheckpoint(alt.checkpoint.ViewMyStatus);
  frame.myStatusList.ariaLabel = Locale.S.Statuses;
  drawEmptyPage(frame.empty, 'presence', Locale.S.NoStatuses, '');

  const edit = (item?: DynamicStatus) => openEditor({ view: 'createstatus', msg: { item } });
  const chooser = new Chooser<DynamicStatus>(frame.myStatusList, []);
  chooser.alwaysSelect = true;
  chooser.allowClick = () => !mode.isActive;
  chooser.itemRenderFunc = drawRow;
  chooser.selectHandler = (index) => edit(chooser.list[index]);

  const mode = new DeleteMode(
    view,
    { chooser, marks: frame.slider, frame: frame.vouter },
    {
      draw: fill,
      canDelete: isEditable,
      question: (marked) => (marked.length > 1 ? Locale.S.DeleteStatuses : Locale.S.DeleteStatus),
      needsQuestion: (marked) => !marked.every(isScheduled),
      remove: removeStatuses,
      onChange: (isActive) => setClass(frame.myStatusList, 'edit-mode', isActive),
    },
  );
  const add = new button(Locale.S.New, 'add', frame.buttons, () => edit(), true);
  const remove = new button(Locale.S.Edit, null, frame.buttons, () => mode.enter());
  frame.buttons.hidden = Boolean(USER.account.teamworkMode);
  const actions = new PageActions(view, {
    actions: (): ContextAction[] => [
      ...(mayAdd() ? [{ label: Locale.S.New, icon: 'add' as const, fn: () => edit() }] : []),
      ...(chooser.list.some(isEditable)
        ? [{ label: Locale.S.Delete, icon: 'delete' as const, fn: () => mode.enter() }]
        : []),
    ],
  });

  let drawn = '';
  function fill(): void {
    const statuses = sortStatusesAlphabetically([...STATUS.getStatuses()]);
    const looks = JSON.stringify([statuses, STATUS.getCurrentStatus()?.id]);
    chooser.list = statuses;
    // Rows that stay the same keep the focus.
    if (looks !== drawn) chooser.fill('status-list-items li-onwards');
    drawn = looks;
    frame.myStatusList.hidden = !statuses.length;
    frame.empty.hidden = statuses.length > 0;
    add.wrapper.hidden = !mayAdd();
    remove.enable(statuses.some(isEditable));
    actions.update();
  }
  fill();
  if (!isTab) actions.show();
  for (const name of ['refreshStatus', 'updateStatusList', 'refreshMoreMenu'] as const)
    on(name, () => mode.redraw(), view.signal);
  view.handleMessage((message) => {
    if (message.name !== 'showHideTab' || message.viewName !== view.name) return;
    mode.cancel();
    if (message.show) actions.show();
    else actions.hide();
  });
}

function drawRow(row: HTMLElement, status: DynamicStatus): void {
  row.setAttribute('listId', String(status.id));
  const isCurrent = status.id === STATUS.getCurrentStatus()?.id;
  row.ariaCurrent = isCurrent ? 'true' : null;
  const sign = ce('span', 'status-sign', '', row);
  ce('span', icon(isCurrent ? 'check' : blocksCalls(status) ? 'do-not-disturb' : 'call'), '', sign);
  ce('span', 'status-name width-constrained-1-h', status.name ?? '', row);
  if (!isEditable(status)) ce('span', icon('lock'), '', row).title = Locale.S.NonEditableStatus;
  ce('span', icon('chevron-right'), '', row);
}
