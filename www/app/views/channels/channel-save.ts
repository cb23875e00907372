import { send } from '../../core/bus.ts';
import { Locale } from '../../core/locale.ts';
import { LOG } from '../../core/log.ts';
import { format } from '../../core/namespace.ts';
import type { Participant } from '../../items/channels/participant-content.ts';
import type { ChannelRef } from '../../meet/channels/changes.ts';
import { DAVAVA } from '../../meet/channels/index.ts';
import type { CategoryRecord } from '../../meet/channels/record.ts';
import { failureOf } from '../../meet/service/bridged.ts';
import { isServerError } from '../../server/errors.ts';
import { showToast } from '../../widgets/dialogs/ok-dialogs.ts';

export interface ChannelChanges {
  /** Only if it has changed. */
  name: string | undefined;
  category: CategoryRecord;
  /** A data address. */
  cover: string | undefined;
  invitees: readonly Participant[];
  leavers: readonly Participant[];
}

/** Sends all changes at once, and tells the user if one of them fails. */
export async function saveChannel(
  channel: ChannelRef,
  changes: ChannelChanges,
  mode: 'edit' | 'create',
): Promise<void> {
  const { name, category, cover, invitees, leavers } = changes;
  const rename = async (headerTitle: string) => {
    await DAVAVA.renameChannel(channel, headerTitle);
    send('updateDavavaSDKHeaderTitle', { headerTitle, channelId: channel.binder.id });
  };
  const outcomes = await Promise.allSettled([
    invitees.length > 0 && DAVAVA.inviteContacts(channel, invitees),
    name && rename(name),
    DAVAVA.assignChannelsToCategory(category, [channel]),
    cover && DAVAVA.uploadCoverPicture(channel, cover),
    leavers.length > 0 && DAVAVA.removeUsersFromChannel(channel, leavers),
  ]);
  const failure = outcomes.find((outcome) => outcome.status === 'rejected');
  if (!failure) return send(DAVAVA.CHANGE_MESSAGE);
  const { reason } = failure;
  const code = isServerError(reason) ? `Error code: ${reason.errorType}.` : 'No error code given.';
  LOG.e('davava', `Error whilst saving davava channel details in ${mode} mode. ${code}`);
  showToast(explain(reason, invitees), Locale.S.DavavaModifyChannelDetailsFailTitle);
}

/** What the user reads of a failure. The server names an unknown person by their place among the invitees. */
function explain(error: unknown, invitees: readonly Participant[]): string {
  const place = /invitee.(\d+) .*not found/.exec(failureOf(error).message)?.[1];
  const unknown = invitees[Number(place)];
  return unknown
    ? format(Locale.S.DavavaUserNotFoundError, unknown.name)
    : Locale.S.DavavaModifyChannelDetailsFail;
}
