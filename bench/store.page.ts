/*
 * Sends a directory through one of two stores in the page and times each stage. The records are
 * fetched and processed, written in chunks, dropped from memory and loaded back. What was loaded
 * then fills the phone index, which is asked for up to 1000 numbers. The stage is put on the
 * global object, where code evaluated in the page can reach it.
 */
import { ContactHelper } from '../www/app/store/contacts/helper.ts';
import type { ContactFull, ContactLite } from '../www/app/store/contacts/types.ts';
import { DATASTORE_IDB } from '../www/app/store/idb/index.ts';
import { DATASTORE_WEBSQL } from '../www/app/store/sql/index.ts';
import { settings } from '../www/app/core/settings/tree.ts';
import { installSql } from '../dev/sql/index.ts';
import { PHONE_CACHE } from '../www/app/store/numbers/phone-index.ts';
import { timed } from './timed.page.ts';

/** The number of contacts that the directory's sync stores at a time. */
const CHUNK = 200;

/** The longest time for which the work has blocked the page. */
async function longestHold(work: () => Promise<unknown>): Promise<number> {
  let [longest, last] = [0, performance.now()];
  // A tick comes late when the page is busy, so the longest gap between two ticks is the measure.
  // Ticks at 4, 9 and 71 ms give 62.
  const look = () => ([longest, last] = [Math.max(longest, performance.now() - last), performance.now()]);
  const timer = setInterval(look);
  await work();
  clearInterval(timer);
  return longest;
}

const backEnds = { 'object store': DATASTORE_IDB, SQL: DATASTORE_WEBSQL };

export const stage = {
  async run(recordsAt: string, backEnd: keyof typeof backEnds) {
    const store = backEnds[backEnd];
    installSql();
    settings.databaseVersions = { corp_contacts: 2 };
    const full = (await (await fetch(recordsAt)).json()) as ContactFull[];
    // Done before the clock starts, so that `write` holds the store's work alone.
    const made = full.map((contact) => ContactHelper.processContact(contact));
    await store.onStart(true);
    const write = await timed(async () => {
      for (let at = 0; at < full.length; at += CHUNK) {
        // Both arrays have the same order and must be cut at the same places, as each record goes
        // with its processed contact. 10,000 contacts make 50 chunks.
        await store.updateContacts(full.slice(at, at + CHUNK), made.slice(at, at + CHUNK));
      }
    });
    // Emptied, as a start has only what it reads.
    full.length = made.length = 0;

    const contacts: ContactLite[] = [];
    const load = () =>
      store.loadContacts(
        () => {},
        (contact) => contacts.push(contact),
      );
    let held = 0;
    const read = await timed(async () => (held = await longestHold(load)));
    const index = await timed(() => contacts.forEach(PHONE_CACHE.addContact));
    const numbers = contacts.slice(0, 1000).map((contact) => ContactHelper.getPrimPhone(contact));
    const lookUp = await timed(() => numbers.forEach((number) => PHONE_CACHE.getContact(number)));
    // The count lets the caller notice contacts that were lost on the way.
    return { count: contacts.length, write, read, held, index, lookUp };
  },
};

Object.assign(globalThis, { stage });
