/*
 * Holds 2,000 made-up channels and a list view that draws them, for timing a comparison and a
 * redraw. The open step must come before changeOne, which needs the rows it creates.
 */
import styles from '../www/styles/app.css?inline';
import { ce, createDiv } from '../www/app/core/dom/elements.ts';
import { kivo } from '../www/app/core/kivo.ts';
import { Locale } from '../www/app/core/locale.ts';
import { View } from '../www/app/core/view/view.ts';
import { compareChannelLists } from '../www/app/meet/channels/compare.ts';
import { newestFirst, readChannels, withBinder } from '../www/app/meet/channels/record.ts';
import { model } from '../www/app/meet/channels/state.ts';
import { ChannelRows } from '../www/app/views/channels/rows.ts';
import { en } from '../www/lang/en.ts';

const users = Array.from({ length: 200 }, (_, id) => ({ user: { id: `u${id}`, unique_id: `u${id}@x` } }));
/**
 * Only channel 0 has all 200 users, the others have five. It is also the oldest, with an
 * updated_time of 1.
 */
const records = Array.from({ length: 2000 }, (_, id) => ({
  binder: {
    id: `b${id}`,
    name: `Channel ${id}`,
    status: 'BOARD_MEMBER',
    updated_time: id + 1,
    users: id ? users.slice(0, 5) : users,
  },
}));
/**
 * Read separately from the same records, so the comparison meets equal content in two lists.
 */
const fetched = readChannels(records);
let channels = readChannels(records);
let rows: ChannelRows;
/**
 * Above the highest updated_time, 2000, so the changed channel becomes the newest: 5001 with one
 * unread, then 5002 with none, and so on.
 */
let clock = 5000;

export const stage = {
  open(): void {
    document.head.append(ce('style', '', styles));
    Object.assign(Locale, en);
    Object.assign(kivo, { app: { pages: {} } });
    model.me = users[0]!.user;
    const container = createDiv(document.body, 'list-page');
    rows = new ChannelRows(new View('channels', {}, container), container);
    rows.show(newestFirst(channels, model.me));
  },
  compare: (): boolean => compareChannelLists(channels, fetched, 'u0@x').isChanged,
  changeOne(): void {
    channels = channels.with(0, withBinder(channels[0]!, { updated_time: ++clock, unread_feeds: clock % 2 }));
    rows.show(newestFirst(channels, model.me));
  },
};

Object.assign(window, { stage });
