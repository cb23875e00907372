import { Deferred } from '../core/deferred.ts';
import { holdoff } from '../core/utils/holdoff.ts';
import { LOG } from '../core/log.ts';
import { nullFunc } from '../core/namespace.ts';
import { CONTACTS } from '../store/contacts/index.ts';
import { getCachedPresence, isAvailableIM, type Watchable } from './known.ts';
import { isWatched, replacePresence } from './subscriptions.ts';

/** Watches those about whom other programs ask. */
const OBSERVER = 'background';

/** In ms. */
const LONGEST_WAIT = 5000;
const PAUSE = 50;

let question: Deferred<boolean> | undefined;
const subscription = new holdoff(nullFunc);

/** Whether the first of these people can be written to. A later question takes the place of one that is still open. */
export async function getBackgroundPresencePromise(people: readonly Watchable[]): Promise<boolean> {
  question?.reject(new Error('Another question was asked'));
  const asked = (question = new Deferred<boolean>());
  const timer = setTimeout(() => asked.reject(new Error('The presence did not come in time')), LONGEST_WAIT);
  const [first] = people;
  if (getCachedPresence(first)) asked.resolve(isAvailableIM(first));
  else replacePresence(OBSERVER, people).catch(nullFunc);
  try {
    return await asked.promise;
  } finally {
    clearTimeout(timer);
    if (question === asked) question = undefined;
  }
}

/** Somebody's presence has become known. */
export function answerBackground(login: string): void {
  if (question && isWatched(login, OBSERVER)) question.resolve(isAvailableIM(login));
}

/** Watches the people with these addresses, which commas separate. */
export function subscribePresenceFromBackground(addresses: string): void {
  subscription.delay(PAUSE, () => {
    const people = addresses.split(',').flatMap((address) => findByAddress(address.trim()));
    if (people.length) replacePresence(OBSERVER, people).catch(nullFunc);
  });
}

function findByAddress(address: string) {
  const found = CONTACTS.getContactsByPrimaryEmail(address);
  if (!found.length) {
    LOG.d(
      'Presence',
      `subscribePresenceFromBackground() Could not find contact for email address: ${address}`,
    );
  } else if (found.length > 1) {
    const logins = found.map(({ login }) => login);
    LOG.w('Presence', `${address} belongs to ${found.length} contacts: ${logins}`);
  }
  return found.slice(0, 1);
}
