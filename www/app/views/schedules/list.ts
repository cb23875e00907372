import { templates } from '../../../templates/templates.g.ts';
import { on } from '../../core/bus.ts';
import { ce, createDiv, setClass } from '../../core/dom/elements.ts';
import { kivo } from '../../core/kivo.ts';
import { Locale } from '../../core/locale.ts';
import { format, nullFunc } from '../../core/namespace.ts';
import { timeString } from '../../core/text/times.ts';
import { alt } from '../../core/tracing/usage-metrics.ts';
import { ViewUtils } from '../../core/view/view-utils.ts';
import type { JSView } from '../../core/view/view.ts';
import { SCHEDULES, type Schedule } from '../../presence/schedules.ts';
import { STATUS } from '../../presence/status/index.ts';
import { failureText } from '../../server/errors.ts';
import { showToast } from '../../widgets/dialogs/ok-dialogs.ts';
import { stdHeader } from '../header/std-header.ts';
import { DeleteMode } from '../parts/delete-mode.ts';
import { ListButtons, openEditor } from '../parts/list-buttons.ts';
import { SwitchList } from '../parts/switch-list.ts';
import { drawEmptyPage } from '../parts/empty-page.ts';
import { daysText, hasDay, wordFor } from './days.ts';

/** The times at which the user's status changes by itself. As a tab it has no header of its own. */
export function viewschedules(view: JSView, { isTab = false }: { isTab?: boolean } = {}): void {
  const { S } = Locale;
  const { container } =
    isTab || kivo.app.pages.currentPage === view.name ? view : stdHeader(view, { title: S.Schedules });
  const frame = ViewUtils.initElement(container, templates.schedules);
  kivo.logCheckpoint(alt.checkpoint.ViewTimeSettings);
  drawEmptyPage(frame.empty, 'clock', S.NoSchedulesAdded, S.SchedulesHint);

  const open = (schedule?: Schedule) => openEditor({ view: 'newSchedule', msg: { schedule } });
  const list = new SwitchList<Schedule>(frame.listDiv, {
    label: S.Schedules,
    rowClass: 'sched-item',
    drawRow,
    textOf: (each) =>
      `${daysText(each.daysToTrigger)} ${format(S.AtTime, timeOf(each))}, ${statusText(each)}`,
    isOn: ({ activeFlag }) => activeFlag,
    onSwitch: (schedule, activeFlag) =>
      SCHEDULES.editSchedule({ ...schedule, activeFlag }).catch(tellFailure),
    onOpen: (schedule) => mode.isActive || open(schedule),
  });
  const mode = new DeleteMode(
    view,
    { chooser: list.chooser, marks: frame.slider, frame: frame.vouter },
    {
      draw: fill,
      question: (marked) => (marked.length > 1 ? S.DeleteSchedules : S.DeleteSchedule),
      remove: (marked) => Promise.all(marked.toReversed().map(SCHEDULES.removeSchedule)).catch(tellFailure),
      onChange: (isActive) => setClass(frame.vouter, 'sced-editmode', isActive),
    },
  );
  const buttons = new ListButtons(view, frame.buttons, {
    add: () => open(),
    edit: () => mode.enter(),
    mayEdit: () => list.chooser.list.length > 0,
  });

  let isAnswered = false;
  function fill(): void {
    const schedules = SCHEDULES.heldSchedules();
    list.show(schedules);
    frame.empty.hidden = schedules.length > 0 || !isAnswered;
    buttons.update();
  }
  fill();
  void SCHEDULES.getSchedules()
    .catch(nullFunc)
    .then(() => {
      isAnswered = true;
      mode.redraw();
    });
  buttons.offer(!isTab);
  for (const name of [
    SCHEDULES.CHANGE_MESSAGE,
    'scheduleChangeNotif',
    'refreshStatus',
    'updateStatusList',
  ] as const)
    on(name, () => mode.redraw(), view.signal);
  view.handleMessage((message) => {
    if (message.name !== 'showHideTab' || message.viewName !== view.name) return;
    mode.cancel();
    buttons.offer(message.show);
  });
}

export function tellFailure(error: unknown): void {
  showToast(failureText(error, Locale.S.ScheduleNotSaved), Locale.S.DravixError);
}

const timeOf = ({ hour, min }: Schedule): string => timeString(hour * 60 + min);

function statusText({ statusId }: Schedule): string {
  const status = statusId ? STATUS.getStatusById(statusId) : STATUS.getCurrentStatus();
  return status ? `${Locale.S.Status}: ${status.name}` : Locale.S.SelectStatus;
}

function drawRow(row: HTMLElement, schedule: Schedule): void {
  const inner = createDiv(row, 'sched-inner');
  createDiv(inner, 'sched-time', timeOf(schedule));
  const word = wordFor(schedule.daysToTrigger);
  const days = createDiv(inner, 'sched-days', word ?? '');
  for (const [day, name] of word ? [] : Locale.DaysAbbrev.entries())
    ce('span', hasDay(schedule.daysToTrigger, day) ? '' : 'sc-gray', ` ${name} `, days);
  createDiv(inner, 'sched-status width-constrained-1-h', statusText(schedule));
}
