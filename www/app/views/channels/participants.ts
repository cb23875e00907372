import { ce } from '../../core/dom/elements.ts';
import { Locale } from '../../core/locale.ts';
import type { Participant } from '../../items/channels/participant-content.ts';
import { pickPeople, typedAddresses } from '../../items/groups/group-actions.ts';
import type { Person } from '../../items/records.ts';
import { makeContent } from '../../items/registry.ts';
import {
  CHANNEL_EDITOR,
  CHANNEL_INVITED,
  CHANNEL_MEMBER,
  CHANNEL_OWNER,
  CHANNEL_READ_ONLY,
  NEW_INVITE,
} from '../../meet/channels/constants.ts';
import type { Member } from '../../meet/channels/record.ts';
import { getPrimEmail } from '../../store/contacts/helper.ts';
import { isSameAddress } from '../../core/text/names.ts';
import { CONTACTS } from '../../store/contacts/index.ts';
import { noteChoice } from '../../widgets/dialogs/half-filled.ts';
import { showToast } from '../../widgets/dialogs/ok-dialogs.ts';
import type { RawValue } from '../pickers/who.ts';

/** The people in the channel editor: who is in the channel, who is to be invited, and who is to go. */
export class Participants {
  invitees: Participant[] = [];
  leavers: Participant[] = [];

  private readonly list: HTMLElement;
  private readonly members: readonly Participant[];
  /** The user's own entry; a new channel has none. */
  private readonly membership: Member | undefined;
  private readonly isEditing: boolean;

  constructor(list: HTMLElement, members: readonly Member[], isEditing: boolean, membership?: Member) {
    this.list = list;
    this.isEditing = isEditing;
    this.membership = membership;
    this.members = members.map(({ user: { unique_id = '', name, picture_uri: img }, status, type }) => ({
      unique_id,
      name: name || unique_id,
      status,
      type,
      img,
      contact: CONTACTS.getContactByPrimaryEmail(unique_id),
    }));
    for (const member of this.members) this.addRow(member);
  }

  async pickMore(): Promise<void> {
    const { AddContacts, DavavaDuplicateContactAdded, DavavaDuplicateContact } = Locale.S;
    const current = this.listed.map(({ contact }) => contact);
    const chosen = await pickPeople({
      title: AddContacts,
      current,
      channelSelect: true,
      requireEmail: true,
      ...typedAddresses,
    });
    let hasDuplicate = false;
    for (const invitee of chosen?.flatMap(inviteeOf) ?? []) {
      const isSame = ({ unique_id }: Participant) => isSameAddress(unique_id, invitee.unique_id);
      const member = this.members.find(isSame);
      if (this.listed.some(isSame)) hasDuplicate ||= member !== undefined;
      else this.add(member ?? invitee);
    }
    if (hasDuplicate) showToast(DavavaDuplicateContactAdded, DavavaDuplicateContact);
  }

  private get listed(): Participant[] {
    return [...this.members.filter((member) => !this.leavers.includes(member)), ...this.invitees];
  }

  /** Adds somebody. A member who was about to go simply stays. */
  private add(participant: Participant): void {
    if (participant.status === NEW_INVITE) this.invitees.push(participant);
    else this.leavers = this.leavers.filter((each) => each !== participant);
    this.noteChange();
    this.addRow(participant);
  }

  private noteChange(): void {
    noteChoice(this.list, this.invitees.length + this.leavers.length > 0);
  }

  private addRow(participant: Participant): void {
    const { S } = Locale;
    const row = ce('li', '', '', this.list);
    const remove = () => {
      if (participant.status === NEW_INVITE)
        this.invitees = this.invitees.filter((each) => each !== participant);
      else this.leavers.push(participant);
      this.noteChange();
      row.remove();
      this.list.focus({ preventScroll: true });
    };
    makeContent(participant, 'STREAM_PARTICIPANT', 'STREAM_MEET_PARTICIPANT', {
      typeMap: {
        [CHANNEL_READ_ONLY]: S.DavavaChannelViewer,
        [CHANNEL_EDITOR]: S.DavavaChannelEditor,
        [CHANNEL_OWNER]: S.DavavaChannelOwner,
        [CHANNEL_MEMBER]: S.DavavaChannelMember,
      },
      statusMap: { [NEW_INVITE]: S.DavavaNewInvite, [CHANNEL_INVITED]: S.DavavaChannelInvited },
      editMode: this.isEditing,
      userChannelObj: this.membership,
      deleteContactCallback: remove,
    })?.createUI(row);
  }
}

function inviteeOf(chosen: Person | RawValue): Participant[] {
  const standing = { status: NEW_INVITE, type: CHANNEL_MEMBER };
  if ('rawValue' in chosen) {
    return chosen.value.includes('@') ? [{ ...standing, unique_id: chosen.value, name: chosen.value }] : [];
  }
  const name = `${chosen.firstName} ${chosen.lastName}`;
  return [{ ...standing, unique_id: getPrimEmail(chosen) ?? '', name, contact: chosen }];
}
