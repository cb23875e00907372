import { html } from 'lit/html.js';
import type { Message, MessageName } from '../../../core/bus.ts';
import { ce } from '../../../core/dom/elements.ts';
import { handleClick } from '../../../core/dom/events.ts';
import { draw } from '../../../core/draw.ts';
import { drawBetweenPresses } from '../../../core/input/press.ts';
import { kivo } from '../../../core/kivo.ts';
import { Locale } from '../../../core/locale.ts';
import { LOG } from '../../../core/log.ts';
import { dateString } from '../../../core/text/times.ts';
import { alt } from '../../../core/tracing/usage-metrics.ts';
import { holdoff } from '../../../core/utils/holdoff.ts';
import { onNewDay } from '../../../core/view/new-day.ts';
import type { JSView } from '../../../core/view/view.ts';
import { icon } from '../../../widgets/icon.ts';
import { installListKeys } from '../../../widgets/list-keys.ts';
import { sources, type Activity } from './activity-sources.ts';
import type { CardInit } from './page.ts';

const changes: readonly MessageName[] = ['callLogsUpdated', 'vmListUpdated', 'chatNotif', 'newChatMessage'];

/**
 * Whether the activity may have changed. What the user writes, and what is written on the cloud, only the two chat
 * models announce.
 */
const isChange = (message: Message) =>
  changes.includes(message.name) ||
  ((message.name === 'chatsmodel' || message.name === 'ferrun') && message.type === 'msg');

/** How many rows are there at once, and after how many ms the others follow. */
const FIRST_ROWS = 50;
const REST_DELAY = 50;

/** The voicemails, calls and chats with somebody, newest first. Nothing is looked for until the tab is shown. */
export function viewcontactActivity(view: JSView, whose: CardInit): void {
  const nothing = ce('p', 'person-page-empty', Locale.S.NoContactActivity, view.container);
  nothing.hidden = true;
  const list = ce('ul', 'activity-list numbers', '', view.container);
  installListKeys(list);
  /** What each source has found; nothing from those that haven't answered yet. */
  const found: (Activity[] | undefined)[] = sources.map(() => undefined);
  let shown: Activity[] = [];
  let round = 0;
  let isOpen = false;
  let isStale = true;

  const rest = new holdoff(() => draw(list, shown.map(rowTemplate)));
  const redraw = drawBetweenPresses(
    list,
    () => {
      const atOnce = Math.max(FIRST_ROWS, list.childElementCount);
      shown = found.flatMap((each) => each ?? []).sort((a, b) => (b.time || 0) - (a.time || 0));
      draw(list, shown.slice(0, atOnce).map(rowTemplate));
      if (shown.length > atOnce) rest.delay(REST_DELAY);
      list.hidden = shown.length === 0;
      nothing.hidden = shown.length > 0 || found.includes(undefined);
    },
    view.signal,
  );
  onNewDay(redraw, view.signal);
  const ask = async (index: number, asked: number) => {
    let activities: Activity[] = [];
    try {
      activities = await sources[index]!(whose);
    } catch (error) {
      LOG.w('Activity', `Something is missing from the activity: ${error}`);
    }
    if (asked !== round || view.signal.aborted) return;
    found[index] = activities;
    redraw();
  };

  handleClick(list, ({ target }) => {
    const row = (target as Element).closest('li');
    if (row) shown[[...list.children].indexOf(row)]?.open?.();
  });
  view.signal.addEventListener('abort', () => rest.cancel());
  view.handleMessage((message) => {
    if (message.name === 'showHideTab') {
      isOpen = message.show;
      if (isOpen) kivo.logCheckpoint(alt.checkpoint.ViewContactActivity);
    }
    isStale ||= isChange(message);
    if (!isOpen || !isStale) return;
    isStale = false;
    round++;
    for (const index of sources.keys()) void ask(index, round);
  });
}

function rowTemplate({ icon: image, kind, title, text, time, open }: Activity): unknown {
  return html`<li class=${open ? 'vrl-li' : 'vrl-li inactive'} role="listitem" tabindex="-1">
    <span class=${icon(image)} role="img" aria-label=${Locale.S[kind]}></span>
    <div class="activity-texts">
      <div class="width-constrained-1-h">${title}</div>
      <div class="detail-label width-constrained-1-h">${text}</div>
    </div>
    <span class="detail-label">${time ? dateString(new Date(time)) : ''}</span>
  </li>`;
}
