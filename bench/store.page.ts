import { ContactHelper } from '../www/app/store/contacts/helper.ts';
import type { ContactFull, ContactLite } from '../www/app/store/contacts/types.ts';
import { DATASTORE_IDB as store } from '../www/app/store/idb/index.ts';
import { PHONE_CACHE } from '../www/app/store/numbers/phone-index.ts';

/** As many contacts as the directory's sync stores at a time. */
const CHUNK = 200;

async function timed(work: () => unknown): Promise<number> {
  const start = performance.now();
  await work();
  return performance.now() - start;
}

export const stage = {
  async run(records: string) {
    const full = JSON.parse(records) as ContactFull[];
    const made = full.map((contact) => ContactHelper.processContact(contact));
    await store.onStart(true);
    const write = await timed(async () => {
      for (let at = 0; at < full.length; at += CHUNK) {
        await store.updateContacts(full.slice(at, at + CHUNK), made.slice(at, at + CHUNK));
      }
    });

    const contacts: ContactLite[] = [];
    const read = await timed(() =>
      store.loadContacts(
        () => {},
        (contact) => contacts.push(contact),
      ),
    );
    const index = await timed(() => contacts.forEach(PHONE_CACHE.addContact));
    const numbers = contacts.slice(0, 1000).map((contact) => ContactHelper.getPrimPhone(contact));
    const lookUp = await timed(() => numbers.forEach((number) => PHONE_CACHE.getContact(number)));
    return { count: contacts.length, write, read, index, lookUp };
  },
};

Object.assign(globalThis, { stage });
