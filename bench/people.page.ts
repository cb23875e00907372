import styles from '../www/styles/app.css?inline';
import { CallLogItem, type CallRecord } from '../www/app/calls/history/entry.ts';
import { lists, listTypes } from '../www/app/calls/history/lists.ts';
import { Messenger } from '../www/app/core/bus.ts';
import { kivo } from '../www/app/core/kivo.ts';
import { Locale } from '../www/app/core/locale.ts';
import { setScreens, View } from '../www/app/core/view/view.ts';
import { SERVICES } from '../www/app/server/services/index.ts';
import { CONTACTS } from '../www/app/store/contacts/index.ts';
import type { ContactFull } from '../www/app/store/contacts/types.ts';
import { useDatastore } from '../www/app/store/datastore.ts';
import { corporate } from '../www/app/store/directory/directory.ts';
import { GROUPS } from '../www/app/store/groups/index.ts';
import { en } from '../www/lang/en.ts';
import { screens } from '../www/app/application/screens.ts';
import { defineItems } from '../www/app/items/index.ts';

const frame = document.createElement('div');
let view: View;

/** The time for the work and the layout that it causes, in ms. */
async function time(work: () => unknown): Promise<number> {
  await new Promise((resolve) => setTimeout(resolve, 100));
  const start = performance.now();
  await work();
  void frame.offsetHeight;
  return performance.now() - start;
}

const open = (name: string, init: Record<string, unknown>) => (view = View.loadView(name, init, frame));
const type = (name: 'contactsQueryUpdate' | 'searchAllQuery', query: string) =>
  Messenger.sendBroadcastMessage({ name, query });
const never = () => new Promise(() => {});

export const stage = {
  /** The first group has 500 members, each of the others 20. */
  async fill(people: string, calls: string, groups: number): Promise<void> {
    document.head.append(Object.assign(document.createElement('style'), { textContent: styles }));
    Object.assign(kivo, { app: { pages: {}, setViewDisabled: () => false }, logCheckpoint() {}, log() {} });
    Messenger.setViewTree(View.sendBroadcastMessage);
    setScreens(screens);
    defineItems();
    Object.assign(Locale, en);
    kivo.v = { w: innerWidth, h: innerHeight };
    frame.style.height = `${innerHeight}px`;
    document.body.replaceChildren(frame);
    const records = JSON.parse(people) as ContactFull[];
    corporate().updateMulti(records);
    const history = (JSON.parse(calls) as CallRecord[]).map((record) => new CallLogItem(record));
    for (const kind of listTypes) lists[kind] = history.filter((call) => call.type === kind);
    // No server answers, and the device has only the groups.
    Object.assign(SERVICES, { getCallLogs: never });
    Object.assign(CONTACTS, { getImageRequest: never });
    useDatastore({
      getInitPromise: async () => {},
      getAllValues: async () => Array.from({ length: groups }, (_, id) => ({ id, name: `Group ${id}` })),
      getGroupMembers: async (id: number) =>
        records.slice(id * 20, id * 20 + (id ? 20 : 500)).map((each) => each.id),
      loadContact: never,
    } as never);
    await GROUPS.onStart();
    await document.fonts.ready;
  },

  card: (id: string) => time(() => open('contactedit', { contact: CONTACTS.getContactById(id) })),
  activity: () =>
    time(() =>
      view
        .findSubViewByName('contactActivity')!
        .sendMessage({ name: 'showHideTab', show: true, viewName: '' }),
    ),
  groups: () => time(() => open('groups', {}).sendMessage({ name: 'groupsOpened' })),
  groupsKey: (text: string) => time(() => type('contactsQueryUpdate', text)),
  history: () => time(() => open('phonecallhistory', {})),
  historyKey: (text: string) => time(() => type('searchAllQuery', text)),
  rows: (): number => frame.querySelectorAll('li:is(.contact-row, .vrl-li)').length,
};

Object.assign(globalThis, { stage });
