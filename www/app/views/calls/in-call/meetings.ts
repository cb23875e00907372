import type { CallV2 } from '../../../calls/model/call.ts';
import { openAdhocDialog } from '../../../items/person/person-actions.ts';
import { MEETAPP_MODEL } from '../../../meet/app-launch/launch.ts';
import { USER } from '../../../server/user/index.ts';
import { getPrimEmail } from '../../../store/contacts/helper.ts';
import type { ContactLite } from '../../../store/contacts/types.ts';

/** The others in the call; those whom nobody knows are empty. */
function partiesOf(call: CallV2): (ContactLite | null | undefined)[] {
  return call.isConferenceCall ? call.confParticipants.map(({ contact }) => contact) : [call.contact];
}

/** Has the user set up a meeting with those in the call. */
export function offerAdhocMeeting(call: CallV2, onDismiss: () => void): void {
  const contacts = partiesOf(call).filter((contact) => contact != null);
  openAdhocDialog(contacts, { inCallMeeting: true, adhocCheckpoint: 'AdhocStartedFromCall' }, onDismiss);
}

/** The meeting app invites those whom it can reach, and asks for the others. */
export function shareScreen(call: CallV2): void {
  const parties = partiesOf(call);
  const guids = parties.flatMap((contact) => contact?.ferrunGuid || []);
  const emails = parties.flatMap(
    (contact) => (contact && !contact.ferrunGuid && getPrimEmail(contact)) || [],
  );
  MEETAPP_MODEL.startMeet({
    type: 'screenshare',
    participantsGuid: [...guids, USER.getFerrunGuid()].filter(Boolean).join(','),
    participantsEmail: emails.join(','),
    invitePrompt: parties.length === 0 || guids.length + emails.length < parties.length,
  });
}
