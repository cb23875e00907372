import { Messenger } from '../../core/bus.ts';
import { Locale, type TextKey } from '../../core/locale.ts';
import { format } from '../../core/namespace.ts';
import { neighbours, type Neighbours } from '../../neighbours.ts';
import { DialogUtils } from '../../widgets/dialog-utils.ts';
import type { Person } from '../records.ts';

type AllowedList = NonNullable<Neighbours['WHITELIST']>;

/** The server says no; whatever else goes wrong, the list tells the user itself. */
const REFUSED = 400;

/** What the user does about who sees whose presence, and how they hear of it. */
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
  const { WHITELIST } = neighbours;
  if (!person || !WHITELIST) return;
  const { run, done, refused } = changes[change];
  const tell = (text: TextKey) =>
    DialogUtils.autoDismissToast(format(Locale.S[text], person.firstName, person.lastName));
  try {
    await run(WHITELIST, person);
  } catch (error) {
    if ((error as { code?: unknown } | undefined)?.code === REFUSED) tell(refused);
    return;
  }
  tell(done);
  Messenger.postBroadcastMessage({ name: 'menuItemsRefresh' });
}
