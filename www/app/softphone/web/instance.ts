import { createRealUUID } from '../../core/utils/credentials.ts';
import { SETTINGS } from '../../server/settings/index.ts';

/** One browser hardly has more pages open with a softphone each. */
const MOST_PAGES = 16;

let own: Promise<string> | undefined;

/**
 * By which the registrar knows this page again after a reload: otherwise it would ring those before the reload too, or
 * count them as devices and refuse. Each open page of a browser is a device of its own, and has the first free id.
 */
export function pageInstance(): Promise<string> {
  return (own ??= takeInstance());
}

async function takeInstance(): Promise<string> {
  let first = SETTINGS.get('sipInstanceIdUuid');
  if (!first) {
    first = createRealUUID();
    SETTINGS.set('sipInstanceIdUuid', first);
    void SETTINGS.save();
  }
  for (let page = 0; page < MOST_PAGES; page++) {
    const last = (parseInt(first.slice(-1), 16) + page) % MOST_PAGES;
    const id = first.slice(0, -1) + last.toString(16);
    if (await take(id)) return id;
  }
  return first;
}

/** Until the page goes. One over plain http has no locks. */
function take(id: string): Promise<boolean> {
  const { locks } = navigator as Partial<Navigator>;
  if (!locks) return Promise.resolve(true);
  return new Promise((resolve, reject) => {
    const hold = (lock: Lock | null) => {
      resolve(Boolean(lock));
      return lock && new Promise(() => {});
    };
    locks.request(`dravix-softphone ${id}`, { ifAvailable: true }, hold).catch(reject);
  });
}
