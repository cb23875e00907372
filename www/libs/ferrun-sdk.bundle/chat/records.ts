import type { ItemCollection } from '../runtime/utils.ts';

/*
 * The records of the conversations service. Its notifications carry the same ones. Ids are texts, times are
 * ISO 8601 texts, and `accountId` names the tenant that owns the record.
 */

export interface Conversation {
  conversationId: string;
  accountId: string;
  /** True for a topic that members join and leave, false for a chat whose members are fixed. */
  stream: boolean;
  /** For streams only. Each stream has a different name. */
  name?: string;
  visibility?: 'PRIVATE' | 'PUBLIC';
  /** Whether the service itself posts a message when attachments are added or removed. */
  generateSystemMessages?: boolean;
  createdBy: string;
  createdOn: string;
  modifiedOn: string;
  _embedded?: {
    /** At most ten participants; `total` has their real number. */
    participants?: ItemCollection<Participant>;
    /** The newest first. */
    messages?: ItemCollection<Message>;
  };
}

/** A conversation as one user sees it. */
export interface UserConversation {
  /** Only if it was requested with `$Expand`. */
  conversation?: Conversation;
  /** Visible if missing. */
  conversationVisibility?: Visibility;
  unread?: { count: number; lastReadMessageDate: string };
}

export type Visibility = 'VISIBLE' | 'HIDDEN';

export interface Participant {
  conversationId: string;
  accountId: string;
  userId: string;
  status: 'INVITED' | 'ACCEPTED' | (string & {});
  /** "SMS" for a member who is reached by text message. */
  participantType?: string;
  conversationVisibility?: Visibility;
  /** All messages created up to then are read. "0001-01-01T00:00:00Z" if none is. */
  lastReadMessageDate?: string;
  createdOn: string;
  /** Equal to `createdOn` until the first change. */
  modifiedOn: string;
  /** Distinguishes the user's own changes on another device from those of other people. */
  modifiedBy: string;
}

export interface Message {
  messageId: string;
  conversationId: string;
  accountId: string;
  body: string;
  /** A media type; the system's own kinds begin with "application/vnd.vorlund.". */
  contentType: string;
  /** A text to show if the body can't be shown. */
  fallbackText?: string;
  /** A text that the sender may add. The service returns it unchanged. */
  tag?: string;
  /** "system" for the platform's notices. */
  createdBy: string;
  createdOn: string;
  modifiedBy: string;
  modifiedOn: string;
  /** The id of the message that this one replies to. */
  parentMessageId?: string;
  _links?: { replies?: string };
  _embedded?: {
    reactions?: ItemCollection<Reaction>;
    translations?: ItemCollection<Translation>;
  };
}

export interface AttachmentMeta {
  /** The attachment's id. */
  name: string;
  /** The file's name for the screen. It is set right after the upload. */
  displayName?: string;
  description?: string;
  /** In bytes. */
  length: number;
  conversationId: string;
  createdBy: string;
  createdOn: string;
}

export interface Reaction {
  reactionId: string;
  reaction: string;
  createdBy: string;
  conversationId: string;
  messageId: string;
}

export interface Translation {
  languageCode: string;
  body: string;
  conversationId: string;
  messageId: string;
}

export interface ConversationTag {
  id: string;
  [field: string]: unknown;
}

export interface ChatCommand {
  commandId: string;
  /** "*" for a command that every account has. */
  accountId: string;
  description?: string;
  parameters?: { parameterId: string; required?: boolean; value?: string }[];
  referenceCommandId?: string;
  referenceCommandParameters?: { parameterId: string; value: string }[];
}

/** An event of `notifications()`: a member is typing. */
export interface TypingEvent {
  conversationId: string;
  userId: string;
  action: string;
}

/** A new chat has members and no name. A new stream has a name, and its members are added one by one afterwards. */
export type ConversationPostRequest =
  { participants: string[] } | { stream: true; name: string; visibility: 'PRIVATE' | 'PUBLIC' };

export interface MessagePostRequest {
  body: string;
  contentType?: string;
  fallbackText?: string;
  tag?: string;
}

/** The types of what is sent and received, for the operations that the app and the chat library use. */
export interface ChatCalls {
  getAttachmentMeta: { result: AttachmentMeta };
  getAttachments: { result: ItemCollection<AttachmentMeta> };
  updateAttachmentMeta: { body: { displayName: string }; result: AttachmentMeta };
  getCommand: { result: ChatCommand };
  getCommands: { result: ItemCollection<ChatCommand> };
  createConversation: { body: ConversationPostRequest; result: Conversation };
  getConversation: { result: Conversation };
  getConversations: { result: ItemCollection<Conversation> };
  updateConversation: { body: { name: string }; result: Conversation };
  createMessage: { body: MessagePostRequest; result: Message };
  getMessage: { result: Message };
  getMessages: { result: ItemCollection<Message> };
  updateMessage: { body: { body: string }; result: Message };
  createParticipant: { body: { userId: string; status?: 'ACCEPTED' }; result: Participant };
  getParticipant: { result: Participant };
  getParticipants: { result: ItemCollection<Participant> };
  updateParticipant: {
    body: Partial<Pick<Participant, 'status' | 'lastReadMessageDate' | 'conversationVisibility'>>;
    result: Participant;
  };
  createReaction: { body: { reaction: string }; result: Reaction };
  getMessagesReactions: { result: ItemCollection<Reaction> };
  getTag: { result: ConversationTag };
  getTags: { result: ItemCollection<ConversationTag> };
  getUserConversationById: { result: UserConversation };
  getUserConversations: { result: ItemCollection<UserConversation> };
  getUserMentions: { result: ItemCollection<Message> };
}
