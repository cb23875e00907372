import { isOutOfReach } from '../../server/http/probe.ts';
import { unlessDone } from '../../server/lost-answers.ts';
import { getPrimEmail } from '../../store/contacts/helper.ts';
import { CONTACTS } from '../../store/contacts/index.ts';
import { DAVAVASERVICE } from '../service/index.ts';
import type { Invitee } from './record.ts';

/** Meets with an invitation that got no answer. Guests from outside would get a second mail with the next one. */
const unanswered = new Set<string>();

/** Invites people. If only the answer got lost, that is no failure. */
export async function invite(meetId: string, users: readonly Invitee[]): Promise<void> {
  const missing = unanswered.has(meetId) ? await notInvited(meetId, users) : users;
  const isDone = async (failure: unknown) => {
    if (!isOutOfReach(failure)) return false;
    unanswered.add(meetId);
    return (await notInvited(meetId, missing)).length === 0;
  };
  if (missing.length > 0) await unlessDone(DAVAVASERVICE.inviteUsersToMeet(meetId, missing), isDone);
  unanswered.delete(meetId);
}

/** Those of these people who aren't invited yet. All of them, if the server doesn't tell. */
async function notInvited(meetId: string, users: readonly Invitee[]): Promise<Invitee[]> {
  const invitees = await DAVAVASERVICE.getAdhocMeetParticipants(meetId);
  const addresses = new Set(invitees.map((each) => addressOf(Object(each))));
  return users.filter(({ unique_id, primaryEmail }) => !addresses.has(lower(unique_id ?? primaryEmail)));
}

function addressOf({ userId, primaryEmail }: { userId?: string; primaryEmail?: unknown }): string {
  const colleague = userId && CONTACTS.getContactById(userId);
  return lower(colleague ? getPrimEmail(colleague) : primaryEmail);
}

const lower = (text: unknown): string => String(text ?? '').toLowerCase();
