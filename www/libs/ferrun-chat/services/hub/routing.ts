import type { CloudUser } from '../../../ferrun-sdk.bundle/admin/records.ts';
import type { Publication } from '../../../ferrun-sdk.bundle/notifications/records.ts';
import { asMessage, type Participant } from '../../records/message.ts';
import { log } from '../log.ts';
import type { Hub } from './index.ts';

export type ParticipantChange = Participant & { method: 'POST' | 'PUT' };
export type ContactChange = Partial<CloudUser> & { contactId: string; avatar?: string };

/** Hands a subscription's publication to the hub's streams, and after that to the cache. */
type Route = (hub: Hub, publication: Publication) => void;

const idOf = ({ subject }: Publication) => subject.split('/').at(-1)!;

/** The names of members that are texts in every record that has them. */
const texts =
  /(?:Id|Name|On|Date)$|^(?:name|email|avatar|phone|mobile|extension|status|reaction|createdBy|languageCode|action)$/;

/** Checks a record, and drops members that should be texts and aren't. Undefined for what is no record. */
function checked(record: unknown): any {
  if (!record || typeof record !== 'object') return undefined;
  const isSound = ([name, value]: [string, unknown]) => typeof value === 'string' || !texts.test(name);
  return Object.fromEntries(Object.entries(record).filter(isSound));
}

const contentOf = ({ content }: Publication) => checked(content);

export const conversations: Route = (hub, publication) => {
  if (publication.method === 'DELETE') hub.conversationsDeleted$.next(idOf(publication));
  else if (contentOf(publication)) hub.conversationsChanged$.next(contentOf(publication));
};

export const participants: Route = (hub, publication) => {
  const where = 'chat-ferrun.service.subscribeParticipants():';
  const { method, subject } = publication;
  if (method === 'DELETE') {
    const [, conversationId, userId] = /\/conversations\/([^/]+)\/participants\/(.+)/.exec(subject) ?? [];
    if (!conversationId || !userId) return log.error(`${where} Regex failed for delete event`, subject);
    hub.participantsDeleted$.next({ conversationId, userId });
    hub.cache
      .deleteParticipant(hub.accountId, conversationId, userId)
      .catch(log.failure(`${where} Error deleting participant from db`, userId, conversationId));
  } else if (contentOf(publication)?.userId) {
    const member: ParticipantChange = { ...contentOf(publication), method };
    hub.participantsChanged$.next(member);
    hub.cache
      .addParticipantIfConversationExists(member)
      .then((isStored) => isStored && hub.getUser$.next(member.userId))
      .catch(log.failure(`${where} Error adding participant to db`, member.conversationId, member.userId));
  }
};

export const messages: Route = (hub, publication) => {
  const where = 'chat-ferrun.service.subscribeMessages():';
  if (publication.method === 'DELETE') return hub.sendMessagesDeleted(idOf(publication), true);
  const message = asMessage(publication.content);
  if (!message?.createdOn) return log.error(`${where} No message in publication`, publication.subject);
  const { conversationId, messageId } = message;
  // A duplicate event may come after the deletion.
  if (hub.recentDeletedMessages.has(messageId)) return;
  hub.echoWindow.change(message);
  if (hub.logMessageEvents) log.info(`${where} Firing messagesChanged$`, conversationId, messageId);
  hub.messagesChanged$.next(message);
  hub.cache
    .addMessageIfConversationExists(message)
    .then((isStored) => isStored === false && hub.messageNotAddedToDb$.next(message))
    .catch(log.failure(`${where} Error adding message to db`, conversationId, messageId));
};

export const attachments: Route = (hub, publication) => {
  if (publication.method === 'DELETE') hub.attachmentsDeleted$.next(idOf(publication));
  else if (contentOf(publication)) hub.attachmentsChanged$.next(contentOf(publication));
};

export const subresources: Route = (hub, publication) => {
  const content = contentOf(publication);
  if (publication.method === 'DELETE') hub.reactionsDeleted$.next(idOf(publication));
  else if (content?.languageCode) hub.translationsChanged$.next(content);
  else if (content?.reactionId) hub.reactionsChanged$.next(content);
  else if (content?.action) hub.typingChanged$.next(content);
};

export const users: Route = (hub, publication) => {
  const user = checked(contentOf(publication)?.new);
  if (user?.userId) hub.usersChanged$.next(user);
};

export const contacts: Route = (hub, publication) => {
  const contact = checked(contentOf(publication)?.new);
  if (contact?.contactId) hub.contactsChanged$.next(contact);
};
