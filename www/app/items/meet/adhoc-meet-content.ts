import { Locale } from '../../core/locale.ts';
import { format } from '../../core/namespace.ts';
import { dateString, timeString } from '../../core/text/times.ts';
import { createRealUUID } from '../../core/utils/uuid.ts';
import { ZEBCREATE_MODEL } from '../../meet/adhoc/index.ts';
import { tellServerError } from '../../meet/meets/failures.ts';
import { modesOf, startOf } from '../../meet/meets/record.ts';
import { DAVAVASERVICE } from '../../meet/service/index.ts';
import { CONTACTS } from '../../store/contacts/index.ts';
import { CustomContextMenuOptions as kinds } from '../../widgets/menus/context-menu-options.ts';
import { openAdhocDialog } from '../person/person-actions.ts';
import type { ButtonDisplayInformation, ContextAction, ItemImage, Person } from '../records.ts';
import { MeetingContent } from './meeting-content.ts';

/** The conferences whose dialog is about to open: their people are being asked for. */
const opening = new Set<string>();

export class AdhocMeetContent extends MeetingContent {
  getElementType(): string {
    return 'Adhoc';
  }
  override getSecondLinePrimaryContent(): string {
    const start = startOf(this.item);
    return start ? `${dateString(start)} ${timeString(start)}` : '';
  }
  override getImageUrl(): Promise<ItemImage> {
    return Promise.resolve('meeting');
  }
  override acceptInvite(): Promise<unknown> {
    return ZEBCREATE_MODEL.joinMeet(this.meetId);
  }
  override getButtonDisplayInformation(): ButtonDisplayInformation {
    return { enabled: true, text: this.getButtonContent(), spinner: false, promise: this.acceptInvite() };
  }

  override supportsContextMenu(): boolean {
    return true;
  }
  override getCommunicationActionFunctions(): ContextAction[] {
    const { AddParticipants, Join } = Locale.S;
    const disabled = this.item.leader !== true;
    return [
      {
        optionType: kinds.update,
        label: AddParticipants,
        icon: 'person-add',
        disabled,
        fn: () => void this.updateAdhocMeet(),
      },
      { optionType: kinds.join, label: Join, icon: 'meeting', disabled: false, fn: () => this.joinMeeting() },
    ];
  }
  override getContextualActionFunctions(): ContextAction[] {
    return [];
  }

  async updateAdhocMeet(): Promise<void> {
    const { meetId, meetName = '' } = this.item;
    const { audio, web } = modesOf(this.item);
    if (opening.has(meetId)) return;
    opening.add(meetId);
    const invitees = await DAVAVASERVICE.getInvitees(meetId)
      .catch(tellServerError)
      .finally(() => opening.delete(meetId));
    // Without them, nobody would seem to be invited.
    if (!invitees) return;
    openAdhocDialog(
      invitees.flatMap((each) => contactOf(Object(each)) ?? []),
      {
        dialogName: format(Locale.S.UpdateAdhocMeet, meetName),
        meetId,
        isNewAdhocMeeting: false,
        isMeetingModeAudio: audio,
        isMeetingModeWeb: web,
      },
    );
  }
}

function contactOf({
  userId,
  primaryEmail,
}: {
  userId?: string;
  primaryEmail?: unknown;
}): Person | null | undefined {
  if (userId) return CONTACTS.getContactById(userId);
  return typeof primaryEmail === 'string' ? contactFor(primaryEmail) : undefined;
}

/** The colleague with this address, or somebody who is known by nothing else. */
export function contactFor(primaryEmail: string): Person {
  const stranger = () =>
    ({ id: createRealUUID(), firstName: primaryEmail, lastName: '', primaryEmail }) as Person;
  return CONTACTS.getContactByPrimaryEmail(primaryEmail) ?? stranger();
}
