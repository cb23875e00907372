import { Locale } from '../../../core/locale.ts';
import { LOG } from '../../../core/log.ts';
import { asList } from '../../../core/utils/records.ts';
import { createDiv } from '../../../core/dom/elements.ts';
import { addSpinner } from '../../../core/dom/spinners.ts';
import { nullFunc } from '../../../core/namespace.ts';
import type { JSView } from '../../../core/view/view.ts';
import { MEET_MODEL } from '../../../meet/channel-meets/index.ts';
import { invite } from '../../../meet/meets/inviting.ts';
import type { Invitee } from '../../../meet/meets/record.ts';
import { DAVAVASERVICE } from '../../../meet/service/index.ts';
import { isDavavaGuest } from '../../../server/user/rights.ts';
import { autoDismissToast, extendedDismissToast } from '../../../widgets/notices/notices.ts';
import { showToast } from '../../../widgets/dialogs/ok-dialogs.ts';

/** In ms. */
const GUEST_TOAST = 3000;

/** The room has asked to invite people: the meeting screen makes way for the app's picker, and comes back. */
export async function inviteToMeet(screen: JSView, meetId: string): Promise<void> {
  if (isDavavaGuest()) return void autoDismissToast(Locale.S.GuestFeatureUnavailable, GUEST_TOAST);
  const present = await whoIsThere(meetId);
  if (!MEET_MODEL.isMeetActiveMeet(meetId)) return LOG.e('davava', `The user is not in the meet ${meetId}`);
  const makeWay = (isPicking: boolean) => screen.toggleMinimise(isPicking);
  const chosen = await MEET_MODEL.davavaMeetSelectParticipants(present, screen, makeWay).catch(nullFunc);
  if (!chosen?.length) return;
  try {
    await invite(meetId, chosen);
  } catch (error) {
    LOG.e('davava', `Nobody was invited to the meet ${meetId}: ${error}`);
    showToast(Locale.S.DavavaServerErrorForUser, Locale.S.QuilloNotice);
  }
}

async function whoIsThere(meetId: string): Promise<Invitee[]> {
  const endWait = extendedDismissToast(null, addSpinner(createDiv(null)));
  const list = await DAVAVASERVICE.getMeetParticipants(meetId);
  endWait();
  return asList(list).map(Object);
}
