import { send } from '../../core/bus.ts';
import { Deferred } from '../../core/deferred.ts';
import { Locale } from '../../core/locale.ts';
import { validateEmail } from '../../core/text/addresses.ts';
import type { View } from '../../core/view/view.ts';
import { CONTACTS } from '../../store/contacts/index.ts';
import type { Person } from '../../items/records.ts';
import type { RawValue } from '../../views/pickers/who.ts';
import { CHANNEL_MEMBER, NEW_INVITE } from '../channels/constants.ts';
import type { Invitee } from '../meets/record.ts';
import { isActiveMeet } from './active.ts';
import { runsOutside } from './service-meet.ts';

/** A contact, or an address as it was typed. */
type Chosen = Person | RawValue;

let isSelecting = false;

/** Asks whom to invite beside those who are there. It fails when the user leaves the picker. */
export async function davavaMeetSelectParticipants(
  participants: readonly Invitee[],
  _view?: View,
  onOpen?: (isOpen: boolean) => void,
): Promise<Invitee[]> {
  if (isSelecting) throw new Error('The picker is open already');
  isSelecting = true;
  const defer = new Deferred<Chosen[]>();
  const msg = {
    title: Locale.S.AddContacts,
    allowRawValues: true,
    validateRawValues: validateEmail,
    current: participants.map(({ unique_id }) =>
      unique_id ? CONTACTS.getContactByPrimaryEmail(unique_id) : null,
    ),
    chatSelect: false,
    shortcutSelect: false,
    channelSelect: true,
    requireEmail: true,
    defer,
  };
  try {
    onOpen?.(true);
    send('showSubPage', { view: 'selectContacts', msg });
    return (await defer.promise).map(inviteeOf);
  } finally {
    isSelecting = false;
    // The meet may have ended meanwhile.
    if (isActiveMeet() && !runsOutside()) send('showMeetPage', { show: true });
    onOpen?.(false);
  }
}

function inviteeOf(chosen: Chosen) {
  if ('rawValue' in chosen) return { unique_id: chosen.value, name: chosen.value };
  const { primaryEmail: unique_id, firstName, lastName } = chosen;
  return {
    unique_id,
    status: NEW_INVITE,
    type: CHANNEL_MEMBER,
    name: `${firstName} ${lastName}`,
    user: chosen,
  };
}
