import styles from '../www/styles/app.css?inline';
import { kivo } from '../www/app/core/kivo.ts';
import { Locale } from '../www/app/core/locale.ts';
import { settings } from '../www/app/core/settings/tree.ts';
import { defineItems } from '../www/app/items/index.ts';
import { ContactsList } from '../www/app/items/list/contacts-list.ts';
import { ContactCache } from '../www/app/store/contacts/cache.ts';
import type { ContactFull, ContactLite } from '../www/app/store/contacts/types.ts';
import { PRESENCE } from '../www/app/presence/index.ts';
import type { PresenceRecord } from '../www/app/presence/record.ts';
import { en } from '../www/lang/en.ts';

const directory = new ContactCache('contactsmodel');
let list: ContactsList;
let found: ContactLite[] = [];
let turn = 0;

/** Does the work at the beginning of a frame, and waits until the frame has been painted. */
function inFrame(work: () => unknown): Promise<void> {
  return new Promise((resolve) => {
    requestAnimationFrame(() => {
      work();
      requestAnimationFrame(() => resolve());
    });
  });
}

function present(login: string, number: number): PresenceRecord {
  const notification = {
    availabilities: { availability: ['AvailableCall', 'AvailableIM'] },
    telephonyState: number % 5 ? 'idle' : 'in a call',
    imState: 'Idle',
    statusName: `In office ${number}`,
    inlineText: number % 3 ? '' : `Back at ${number % 12}`,
  };
  return { id: login, notification };
}

export const stage = {
  async open(people: string): Promise<void> {
    document.head.append(Object.assign(document.createElement('style'), { textContent: styles }));
    kivo.v = { w: innerWidth, h: innerHeight };
    Object.assign(Locale, en);
    defineItems();
    directory.updateMulti(JSON.parse(people) as ContactFull[]);
    for (const [number, { login = '' }] of directory.query('').entries()) {
      PRESENCE.handleMessage(present(login, number));
    }
    const frame = document.createElement('div');
    frame.style.height = `${innerHeight}px`;
    document.body.replaceChildren(frame);
    // Nobody's presence is watched, so that the data stay as they are.
    list = new ContactsList(frame, { alphabetical: true });
    await document.fonts.ready;
  },

  find(text: string): void {
    found = directory.query(text);
  },
  show: (): Promise<void> => inFrame(() => list.setContacts(found)),

  /** Changes the order of names, as the user can in the settings. */
  reverseNames(): Promise<void> {
    settings.reverseNameOrdering = { value: !settings.reverseNameOrdering?.value };
    return stage.show();
  },

  scrollTo: (top: number): Promise<void> => inFrame(() => (list.element.firstElementChild!.scrollTop = top)),

  /** Changes as many people as the server may at once, some with visible rows and some without. */
  change(): Promise<void> {
    const { first } = list.activeRange();
    const people = list.getContacts().slice(first, first + 300);
    turn += 7;
    const changes = people.map(({ login = '' }, number) => present(login, number + turn));
    return inFrame(() => {
      for (const change of changes) PRESENCE.handleMessage(change);
    });
  },
};

Object.assign(globalThis, { stage });
