import styles from '../www/styles/app.css?inline';
import { CallLogItem } from '../www/app/calls/history/entry.ts';
import { lists } from '../www/app/calls/history/lists.ts';
import { CHATMODEL } from '../www/app/chat/index.ts';
import { ce, createDiv } from '../www/app/core/dom/elements.ts';
import { kivo } from '../www/app/core/kivo.ts';
import { Locale } from '../www/app/core/locale.ts';
import { View } from '../www/app/core/view/view.ts';
import { ChatContent } from '../www/app/items/chat/chat-content.ts';
import { defineItems } from '../www/app/items/index.ts';
import { CONTACTS } from '../www/app/store/contacts/index.ts';
import type { ContactFull, ContactLite } from '../www/app/store/contacts/types.ts';
import { corporate } from '../www/app/store/directory/directory.ts';
import { findTargets } from '../www/app/views/calls/transfer-targets.ts';
import { Inbox } from '../www/app/views/home/inbox.ts';
import { Results } from '../www/app/views/search/results.ts';
import { runSearch } from '../www/app/views/search/run.ts';
import { sections } from '../www/app/views/search/sections.ts';
import { Grid } from '../www/app/views/shortcuts/grid.ts';
import { Tile } from '../www/app/views/shortcuts/tile.ts';
import { en } from '../www/lang/en.ts';

const { signal } = new AbortController();
let people: ContactLite[];
let results: Results;
let inbox: Inbox;
let grid: Grid;
let callCount = 0;

const area = () => createDiv(document.body, 'notif-shortcuts');
const painted = () => new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));

/** Calls that are later than all others, the newest first. */
function calls(type: CallLogItem['type'], count: number): CallLogItem[] {
  return Array.from({ length: count }, () => {
    const id = String(++callCount);
    const date = new Date(Date.UTC(2026, 0, 1) + callCount * 60_000).toISOString();
    const contactId = people[callCount % 700]!.id;
    return new CallLogItem({ id, type, date, contactId, sessionUuid: id, phoneNumber: id } as never);
  }).reverse();
}

export const stage = {
  open(records: string): void {
    document.head.append(ce('style', '', `${styles} .notif-shortcuts { height: 400px; overflow: auto }`));
    Object.assign(Locale, en);
    defineItems();
    Object.assign(kivo, { app: { networkState: 2, pages: {} } });
    Object.assign(CONTACTS, { getImageRequest: async () => '' });
    kivo.v = { w: innerWidth, h: innerHeight };
    corporate().updateMulti(JSON.parse(records) as ContactFull[]);
    people = CONTACTS.getContacts();
    for (const type of ['INCOMING', 'OUTGOING', 'MISSED'] as const) lists[type] = calls(type, 2000);
    const chats = people
      .slice(0, 1000)
      .map(({ login }, convId) => new ChatContent({ convId, participants: [login!] }));
    Object.assign(CHATMODEL, { getConversationsSummary: async () => chats });
    Object.assign(CONTACTS, { isFullyLoaded: async () => {} });
    // The list itself must scroll, as on the screen: by that it knows which rows are visible.
    const panel = createDiv(area(), 'search-all');
    const list = ce('ul', 'search-all-list touch-scrolling', '', createDiv(panel, 'search-all-panel'));
    results = new Results(list, ce('input'), () => {}, signal);
  },

  async findTransferTargets(text: string): Promise<void> {
    let count = 0;
    await findTargets(text, ({ length }) => (count = length));
    if (count < 20) throw new Error('Too few were found');
  },

  search: (text: string): Promise<void> =>
    new Promise((resolve) => {
      const show: Parameters<typeof runSearch>[2] = (found, isComplete) => {
        results.show(found, []);
        if (isComplete) resolve();
      };
      runSearch(text, sections, show, signal);
    }),

  async showHome(): Promise<void> {
    const view = new View('home', {}, area());
    inbox = new Inbox(view, view.container);
    grid = new Grid(area());
    grid.show(
      people.slice(0, 100).map(({ id }) => new Tile({ key: id, value: { type: 1, contactId: id } }, {})),
    );
    while (!view.container.querySelector('.contact-row')) await painted();
  },

  async missCalls(count: number): Promise<void> {
    const first = () => document.querySelector('.row-list-rows > *');
    const before = first();
    lists.MISSED = [...calls('MISSED', count), ...lists.MISSED];
    for (let told = 0; told < count; told++) inbox.hear({ name: 'callLogsUpdated' });
    while (first() === before) await painted();
  },

  async moveTile(): Promise<void> {
    const [first, ...others] = grid.tiles;
    grid.show(others.toSpliced(8, 0, first!), first);
  },
};

Object.assign(globalThis, { stage });
