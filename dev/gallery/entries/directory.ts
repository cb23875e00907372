import { on } from '../../../www/app/core/bus.ts';
import { ce, createDiv } from '../../../www/app/core/dom/elements.ts';
import { makeContent } from '../../../www/app/items/registry.ts';
import { COMMS } from '../../../www/app/server/http/index.ts';
import { SETTINGS } from '../../../www/app/server/settings/index.ts';
import { USER } from '../../../www/app/server/user/index.ts';
import { chooseDatastore } from '../../../www/app/store/back-end.ts';
import { CONTACTS } from '../../../www/app/store/contacts/index.ts';
import { DATASTORE } from '../../../www/app/store/datastore.ts';
import { SearchBox } from '../../../www/app/widgets/search-box.ts';
import { section } from '../parts.ts';
import type { Entry } from './index.ts';

/** The number of rows in the list. Nobody reads further, but types another letter. */
const SHOWN = 50;

/** The pause between two drawings while people are being added, in ms. */
const PAUSE = 500;

let started: Promise<void> | undefined;

/** Signs in to the company behind this page: as the user whom the app has stored, or as its first colleague. */
async function start(): Promise<void> {
  await SETTINGS.load().catch(() => {});
  const account = {
    server_ip: SETTINGS.zamServer() || location.host,
    user_name: SETTINGS.zamUser() || 'ann',
    password: SETTINGS.zamPassword() || 'pw1',
  };
  for (const name of ['server_ip', 'user_name', 'password'] as const)
    SETTINGS.set(`accounts.name_of_account.zam.${name}`, account[name]);
  COMMS.setServer(account.server_ip, account.user_name, account.password);
  chooseDatastore();
  await DATASTORE.onStart();
  await USER.getAccountInfo(true);
  await CONTACTS.onStart();
  void CONTACTS.startSync();
}

export const directory: Entry[] = [
  {
    name: 'directory',
    title: 'The directory',
    show(stage, signal) {
      const row = section(
        stage,
        'Find somebody',
        'By name, number, address, department or place, as you type.',
      );
      row.classList.add('gallery-column');
      const search = new SearchBox(createDiv(row, 'gallery-search'));
      search.setPlaceholder('Ann, 555 2002, sales berlin …');
      const status = ce('p', 'gallery-note', 'Opening the directory …', row);
      status.role = 'status';
      const list = createDiv(row, 'gallery-frame gallery-found');

      const redraw = () => {
        const text = search.input.value;
        const before = performance.now();
        const found = CONTACTS.getContacts(text);
        const time = (performance.now() - before).toFixed(1);
        const caller = CONTACTS.getContactByPhone(text);
        const calling = caller ? ` ${caller.firstName} ${caller.lastName} calls from this number.` : '';
        const state = CONTACTS.isSyncDone() ? '' : ' More are on their way …';
        const people = found.length === 1 ? '1 person' : `${found.length.toLocaleString()} people`;
        status.textContent = `${people} in ${time} ms.${calling}${state}`;
        list.replaceChildren();
        for (const contact of found.slice(0, SHOWN)) {
          makeContent(contact, 'CONTACT', 'SEARCH')?.createUI(createDiv(list, 'contact-row'));
        }
      };

      let drawing: ReturnType<typeof setTimeout> | undefined;
      const redrawSoon = () => {
        drawing ??= setTimeout(() => {
          drawing = undefined;
          if (!signal.aborted) redraw();
        }, PAUSE);
      };
      search.onChange = redraw;
      on(CONTACTS.CHANGE_MESSAGE, redrawSoon, signal);
      started ??= start();
      started.then(redrawSoon, () => {
        started = undefined;
        status.textContent = 'There is no company behind this page: “npm start” brings one.';
      });
      search.input.focus();
    },
  },
];
