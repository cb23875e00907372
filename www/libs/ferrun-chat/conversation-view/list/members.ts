import { chunk } from 'es-toolkit';
import { pause } from '../../../../app/core/utils/waiting.ts';
import { itemsOf, messagesOf, type Conversation, type Participant } from '../../records/message.ts';
import { Utils } from '../../sdk/index.ts';
import { batchSize } from '../../services/directory.ts';
import { log } from '../../services/log.ts';
import { statusOf, withRetries } from '../../services/retry.ts';
import { takeServiceDate } from '../live/reading.ts';
import type { View } from '../state.ts';
import { outlast, reportLoadFailure } from './failures.ts';
import { loadConversation } from './load.ts';
import { isListed } from './merge.ts';
import { redrawReadIndicators, setIsSMSMessage, setMessages } from './messages.ts';
import { Cursor } from './paging.ts';

const where = 'chat.component.loadParticipantsFromConversation()';
const pageSize = 100;
/** Milliseconds until the members are asked for again: a conversation that has just been made may come without them. */
const secondLookAfter = 2000;

const rankOf = ({ status }: Participant) => ['INVITED', 'ACCEPTED'].indexOf(status);

export const participantSort = (a: Participant, b: Participant): number =>
  rankOf(b) - rankOf(a) || (a.userId < b.userId ? -1 : 1);

export const ownEntryOf = ({ participants, services }: View): Participant | undefined =>
  participants.find(({ userId }) => userId === services.session.userId);

/** Takes the members from the cache, so that read marks show at once. */
export async function loadParticipantsFromDatabase(view: View, signal: AbortSignal): Promise<void> {
  const rows = await view.services.cache.getParticipants(view.services.session.accountId, view.id);
  if (signal.aborted || !rows || view.participants.length) return;
  view.participants = rows.map(({ principalId, ...row }) => ({ ...row, userId: principalId }) as Participant);
  redrawReadIndicators(view);
}

/**
 * Loads the conversation's record and its members from the service, beside the messages. Settles once it is clear that
 * no join will follow.
 */
export async function loadRecordAndMembers(view: View, signal: AbortSignal): Promise<void> {
  const { conversations } = view.services;
  const { id } = view;
  const label = `[chat.component.loadConversation()] - get conversation ${id}`;
  const record = await withRetries(label, () => conversations.getConversation(id), { signal }).catch(
    (error: unknown) => void (signal.aborted || reportLoadFailure(view, 'conversation', error)),
  );
  if (signal.aborted)
    return log.info('chat.component.loadConversation(): Ignoring load conversation, old request', id);
  if (record) takeRecord(view, record);

  const members =
    record &&
    (await fetchMembers(view, record, signal).catch((error: unknown) => {
      log.error(`${where}: Error`, error);
      if (!signal.aborted) outlast(view, error);
      return undefined;
    }));
  if (signal.aborted) return log.info(`${where}: Ignoring load participants, old request`);
  if (members) takeMembers(view, members);
  takeServiceDate(view, members && ownEntryOf(view));
  if (members && !view.isLargeParticipantLoad) void lookUpNames(view, members, signal);
  if (record) await joinIfWanted(view, record, members ?? itemsOf(record._embedded?.participants), signal);
}

function takeRecord(view: View, record: Conversation): void {
  const { conversations, directory } = view.services;
  const embedded = record._embedded?.participants;
  view.currentConversation = record;
  // A thread reply is on no page, but may be unread.
  const unlisted = messagesOf(record._embedded?.messages).filter((last) => !isListed(last, view.config));
  if (unlisted.length) setMessages(view, [...view.messages, ...unlisted]);
  for (const message of view.config?.smsMode ? view.messages : []) {
    setIsSMSMessage(view, message);
    view.touch(message, 'parse');
  }
  for (const { userId, _embedded } of itemsOf<Participant & { _embedded?: { users?: { name?: string } } }>(
    embedded,
  )) {
    if (_embedded?.users?.name) directory.setCacheValues(userId, _embedded.users.name);
  }
  view.participantTotal = Number(embedded?.total) || 0;
  view.departed.clear();
  view.isLargeParticipantLoad = view.participantTotal > view.maxParticipantLoad;
  if (embedded?.total) participantTotalEvent(view);
  if (view.isLargeParticipantLoad)
    conversations.participantsUpdated$.next({ conversationId: view.id, largeLoad: true });
  view.redraw();
}

/** Fetches all members; of a large conversation only the first few and the user. */
async function fetchMembers(view: View, record: Conversation, signal: AbortSignal): Promise<Participant[]> {
  const { hub, session } = view.services;
  const { conversationId } = record;
  const embedded = record._embedded?.participants;
  const first = itemsOf(embedded);
  if (!first.length) {
    log.info(`${where} Zero participants found, attempting participants get again`);
    await pause(secondLookAfter, signal);
  }

  if (view.isLargeParticipantLoad) {
    if (first.some(({ userId }) => userId === session.userId)) return first;
    const request = () => hub.chat.getParticipant({ conversationId, participantId: session.userId! });
    const own = await withRetries(`[${where}] get large load me - ${conversationId}`, request, {
      signal,
    }).catch((error: unknown) => {
      if (statusOf(error) === 403) return log.info(`${where}: User not a participant`, conversationId);
      log.error(`${where}: Error getting user`, error);
      if (!signal.aborted) outlast(view, error);
    });
    return own ? [...first, own] : first;
  }

  if (first.length && !embedded?._links?.next) return first;
  const members: Participant[] = [];
  for (const cursor = new Cursor({ $Top: pageSize }); cursor.next && !signal.aborted;) {
    const request = () => hub.chat.getParticipants({ conversationId, ...cursor.next });
    const page = await withRetries(`[${where}] get next - ${conversationId}`, request, { signal });
    members.push(...itemsOf(page));
    cursor.advance(Utils.getOdataNext(page));
  }
  return members;
}

function takeMembers(view: View, members: Participant[]): void {
  const { cache, session } = view.services;
  view.participants = members.toSorted(participantSort);
  cache
    .setParticipants(session.accountId, view.id, members)
    .catch(log.failure(`${where}: Error adding participants to db`));
  redrawReadIndicators(view);
  reportParticipants(view);
}

async function lookUpNames({ services }: View, members: Participant[], signal: AbortSignal): Promise<void> {
  for (const some of chunk(members, batchSize)) {
    if (!signal.aborted) await services.directory.getPrincipals(some.map(({ userId }) => userId));
  }
}

async function joinIfWanted(view: View, record: Conversation, members: Participant[], signal: AbortSignal) {
  const { conversations, session } = view.services;
  const own = members.find(({ userId }) => userId === session.userId);
  const joins = record.stream && view.config?.autoJoinStream && !own;
  const accepts = view.config?.autoAcceptInvite && own?.status === 'INVITED';
  if (!joins && !accepts) return;
  try {
    await (joins ? conversations.joinConversation(view.id) : conversations.acceptInvite(view.id));
    if (!signal.aborted) void loadConversation(view);
  } catch (error) {
    log.error(`chat.component.loadConversation(): ${joins ? 'Join' : 'Accept'} failed`, error);
    if (!signal.aborted) outlast(view, error);
  }
}

export const participantTotalEvent = (view: View): void =>
  view.emit('onParticipantsChanged', { conversationId: view.id, total: view.participantTotal });

/** Tells the info panel and the host who the members are. */
export function reportParticipants(view: View): void {
  const { id: conversationId, participants } = view;
  if (view.isLargeParticipantLoad) return;
  log.info('chat.component.participantEvents()', conversationId, participants.length);
  view.services.conversations.participantsUpdated$.next({ conversationId, participants });
  view.emit('onParticipantsChanged', { conversationId, participants, total: participants.length });
}
