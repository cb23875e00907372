import { loginsOf } from '../../chat/participants.ts';
import { post } from '../../core/bus.ts';
import { Locale, type TextKey } from '../../core/locale.ts';
import { format } from '../../core/namespace.ts';
import { REFUSED } from '../../presence/allowed/failure.ts';
import { WHITELIST } from '../../presence/allowed/index.ts';
import { autoDismissToast } from '../../widgets/notices/notices.ts';
import type { Person } from '../records.ts';

type AllowedList = typeof WHITELIST;

/** The user's requests and decisions about who sees whose presence, each with the texts that tell how it went. */
const changes = {
  request: {
    run: (list, person) => list.sendRequestToGetWhiteListed(person),
    done: 'RequestSentSuccess',
    refused: 'RequestSentFailure',
  },
  show: {
    run: (list, { login = '' }) => list.addWhiteListMembers([login]),
    done: 'ContactAddedToPresenceAllowedlist',
    refused: 'UnableToAddContactPresenceAllowedList',
  },
  remove: {
    run: (list, { login = '' }) => list.removeWhiteListMembers([login]),
    done: 'ContactRemovedFromPresenceAllowedlist',
    refused: 'UnableToRemoveContactPresenceAllowedList',
  },
  reject: {
    run: (list, person) => list.rejectRequestPresencePrivacy(person),
    done: 'RequestRejected',
    refused: 'UnableToRejectRequest',
  },
} satisfies Record<
  string,
  { run: (list: AllowedList, person: Person) => Promise<unknown>; done: TextKey; refused: TextKey }
>;

export async function changeSharing(change: keyof typeof changes, person: Person | null): Promise<void> {
  if (!person) return;
  const { run, done, refused } = changes[change];
  const text = (key: TextKey) => format(Locale.S[key], person.firstName, person.lastName);
  await report(run(WHITELIST, person), text(done), text(refused));
}

/** The same requests and decisions for all people of a group's conversation. */
const groupChanges = {
  request: {
    run: (list, people) => Promise.all(people.map((person) => list.sendRequestToGetWhiteListed(person))),
    done: 'RequestSentSuccessGroup',
    refused: 'RequestSentFailureGroup',
  },
  show: {
    run: (list, people) => list.addWhiteListMembers(loginsOf(people)),
    done: 'ContactsAddedToPresenceAllowedlist',
    refused: 'UnableToAddContactsPresenceAllowedList',
  },
  remove: {
    run: (list, people) => list.removeWhiteListMembers(loginsOf(people)),
    done: 'ContactsRemovedFromPresenceAllowedlist',
    refused: 'UnableToRemoveContactsPresenceAllowedList',
  },
} satisfies Record<
  string,
  { run: (list: AllowedList, people: readonly Person[]) => Promise<unknown>; done: TextKey; refused: TextKey }
>;

export async function changeSharingWithAll(change: keyof typeof groupChanges, people: readonly Person[]) {
  const { run, done, refused } = groupChanges[change];
  if (people.length) await report(run(WHITELIST, people), Locale.S[done], Locale.S[refused]);
}

async function report(change: Promise<unknown>, done: string, refused: string): Promise<void> {
  try {
    await change;
  } catch (error) {
    if ((error as { code?: unknown } | undefined)?.code === REFUSED) autoDismissToast(refused);
    return;
  }
  autoDismissToast(done);
  post('menuItemsRefresh');
}
