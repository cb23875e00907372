import { Locale } from '../../core/locale.ts';
import { LOG } from '../../core/log.ts';
import { nullFunc } from '../../core/namespace.ts';
import { NOTIFICATIONS } from '../../device/notices/index.ts';
import { createNotificationDialog } from '../../widgets/notices/banners.ts';
import { showToast } from '../../widgets/dialogs/ok-dialogs.ts';
import { acceptInvite } from './changes.ts';
import { CHANNEL_MEMBER, LOGO } from './constants.ts';
import { parseLastFeed } from './feed-text.ts';
import { getChannelForID } from './lists.ts';
import { isChannelOpen, startChannel } from './open.ts';
import { isInvitation, withBinder, type ChannelRecord } from './record.ts';

export function showNotice(kind: 'invitation' | 'activity', channel: ChannelRecord): void {
  const { binder } = channel;
  if (kind === 'invitation') NOTIFICATIONS.notifyChannelInvite(channel);
  const isDue = () => isNews(kind, getChannelForID(binder.id));
  if (!isDue()) return;
  const { DavavaYouHaveBeenInvited, Accept, Open } = Locale.S;
  const offer =
    kind === 'invitation'
      ? { text: DavavaYouHaveBeenInvited, goText: Accept, callback: () => join(channel) }
      : { text: parseLastFeed(channel) ?? '', goText: Open, callback: () => openListed(binder.id) };
  if (!offer.text) return LOG.e('Davava', `No text for the activity ${binder.last_feed?.verb}`);
  createNotificationDialog({
    ...offer,
    kind: kind === 'invitation' ? kind : 'news',
    about: binder.id,
    isDue,
    title: binder.name,
    imgSrc: LOGO,
    dismissButton: true,
  });
}

/**
 * Whether the notice is still due: not once the user has answered, has read the news, or has the channel on the screen.
 */
function isNews(kind: 'invitation' | 'activity', channel: ChannelRecord | null): boolean {
  if (!channel || isChannelOpen(channel.binder.id)) return false;
  return kind === 'invitation' ? isInvitation(channel) : channel.binder.unread_feeds > 0;
}

/** The service has refused what the user asked for, or hasn't answered. */
export function tellFailure(): void {
  showToast(Locale.S.DavavaServerErrorForUser, Locale.S.Error);
}

function join(channel: ChannelRecord): void {
  const open = () => startChannel(withBinder(channel, { status: CHANNEL_MEMBER }));
  acceptInvite(channel).then(open, tellFailure).catch(nullFunc);
}

function openListed(id: string): void {
  const channel = getChannelForID(id);
  if (channel) startChannel(channel).catch(nullFunc);
  else showToast(Locale.S.FailedToLoadStream, Locale.S.Error);
}
