import { timeOf, type Conversation } from '../../records/message.ts';
import type { ParticipantChange } from '../../services/hub/routing.ts';
import { log } from '../../services/log.ts';
import { reloadConversation } from '../list/load.ts';
import { ownEntryOf, participantSort, participantTotalEvent, reportParticipants } from '../list/members.ts';
import { redrawReadIndicators } from '../list/messages.ts';
import type { View } from '../state.ts';
import { readElsewhere } from './reading.ts';

export function onParticipantChanged(view: View, { method, ...member }: ParticipantChange): void {
  const where = 'chat.component.onParticipantChanged():';
  const { session, directory, conversations } = view.services;
  const isUser = member.userId === session.userId;
  const known = view.participants.find(({ userId }) => userId === member.userId);
  const wasOutside = known ? ['INVITED', 'BLOCKED'].includes(known.status) : method === 'POST';
  const isLetIn = isUser && wasOutside && member.status === 'ACCEPTED';
  if (method === 'POST') view.departed.delete(member.userId);
  const isOlder = Boolean(member.modifiedOn) && timeOf(member.modifiedOn) < timeOf(known?.modifiedOn);
  if (isOlder || view.departed.has(member.userId)) return;
  if (isUser && member.status === 'BLOCKED') setReadOnly(view, `${where} User was blocked`);
  if (isUser) readElsewhere(view, member.lastReadMessageDate);
  redrawReadIndicators(
    view,
    Math.min(timeOf(known?.lastReadMessageDate), timeOf(member.lastReadMessageDate)),
  );
  if (known) {
    Object.assign(known, member);
  } else {
    log.info(`${where} New participant`, member.userId);
    view.participants = [...view.participants, member].sort(participantSort);
    void directory.getPrincipal(member.userId);
    if (method === 'POST') countMembers(view, 1);
    participantEvent(view);
  }
  if (isLetIn && !(view.paging.firstLoad && view.paging.isBusy)) {
    log.info(`${where} User was set back to ACCEPTED, reloading`);
    reloadConversation(view);
    conversations.chatInfoSetupContent$.next();
  }
}

export function onParticipantRemoved(view: View, { userId }: { userId: string }): void {
  const where = 'chat.component.onParticipantRemoved():';
  if (view.departed.has(userId)) return;
  view.departed.add(userId);
  if (userId === view.services.session.userId) setReadOnly(view, `${where} You were removed`);
  else log.info(`${where} User was removed`, userId, view.id);
  countMembers(view, -1);
  if (!view.participants.some((member) => member.userId === userId)) return;
  view.participants = view.participants.filter((member) => member.userId !== userId);
  redrawReadIndicators(view);
  participantEvent(view);
}

export function onConversationChanged(view: View, { generateSystemMessages }: Conversation): void {
  if (generateSystemMessages === undefined) return;
  view.currentConversation = { ...view.currentConversation, generateSystemMessages };
}

/** Makes the view read-only: the messages stay, the footer goes. */
export function setReadOnly(view: View, reason: string): void {
  log.info(reason, view.id);
  view.readOnly = true;
  view.redraw();
}

/** Counts the members of a large conversation, of which only the number is kept. */
function countMembers(view: View, more: number): void {
  if (!view.isLargeParticipantLoad) return;
  view.participantTotal += more;
  participantTotalEvent(view);
}

function participantEvent(view: View): void {
  const { id: conversationId, lastReadMessageDate } = view;
  reportParticipants(view);
  if (ownEntryOf(view)?.lastReadMessageDate)
    view.emit('onUnreadUpdated', { conversationId, lastReadMessageDate });
}
