import { constants } from '../../chat/constants.ts';
import { getContactsFromParticipants, isAmong, ownLogin, withoutUser } from '../../chat/participants.ts';
import type { CorrId, DeliveryStatus, ServerChatMessage } from '../../chat/records.ts';
import { chatTitle } from '../../chat/texts.ts';
import { send } from '../../core/bus.ts';
import type { Deferred } from '../../core/deferred.ts';
import { Locale } from '../../core/locale.ts';
import type { ConversationSummary } from '../../store/datastore.ts';
import { CustomContextMenuOptions } from '../../widgets/menus/context-menu-options.ts';
import type { ContextAction } from '../records.ts';
import { deleteChat } from './actions.ts';
import { ChatMessageContent } from './chat-message-content.ts';
import { ConversationContent } from './conversation-content.ts';

/** What a conversation is made from. */
interface ChatRecord extends Partial<ConversationSummary> {
  /** Null for a conversation that is still to be made. */
  convId: number | null;
}

/** A conversation on the company's server. */
export class ChatContent extends ConversationContent {
  readonly id: number | null;
  corrId: CorrId | undefined;

  /** Logins, the user's among them. */
  participants: readonly string[] = [];

  /** The last text, and the last record of any kind. */
  lastChatMessage: ChatMessageContent | undefined;
  lastMessage: ServerChatMessage | undefined;
  numMessages: number;
  numUnread: number;

  constructor(record: ChatRecord) {
    super();
    this.initialise(record);
    this.id = record.convId;
    this.isGroupChat = Boolean(record.isGroupChat);
    this.lastMessage = record.lastMessage as ServerChatMessage | undefined;
    this.numMessages = record.numMessages ?? 0;
    this.numUnread = record.numUnread ?? 0;
    this.unread = this.numUnread > 0;
    if (record.participants?.length) this.resolve(record.participants);
    if (record.lastChatMessage) this.updateMessage(record.lastChatMessage as ServerChatMessage);
  }

  // Called by the chat model.

  updateParticipants(logins: readonly string[]): void {
    const before = this.contacts.length;
    this.resolve(logins);
    if (this.contacts.length !== before) this.tellParticipants();
  }

  /** Looks for the people again, as the directory knows more than it did. */
  contactsLoaded(): void {
    this.resolve(this.participants);
    this.tellParticipants();
  }

  private resolve(logins: readonly string[]): void {
    this.participants = logins;
    this.isGroupChat = logins.length > 2;
    this.contacts = getContactsFromParticipants(logins);
    this.selflessContacts = getContactsFromParticipants(withoutUser(logins));
    this.contact = this.isGroupChat ? null : (this.selflessContacts[0] ?? null);
  }

  private tellParticipants(): void {
    const { CHANGE_MESSAGE: name, CHAT_PARTICIPANT_UPDATED: type } = constants;
    send(name, { type, convId: this.id });
  }

  override updateMessage(message: ServerChatMessage): void {
    this.lastChatMessage = new ChatMessageContent(message);
  }

  updateStatus({ id, state }: DeliveryStatus): void {
    const last = this.lastChatMessage?.item;
    if (last?.messageId === id && last.from === ownLogin()) last._deliveryStatus = state;
  }

  /** Answers whether this has changed anything. */
  updateUnread(unread: boolean): boolean {
    const isNews = unread !== this.unread;
    this.unread = unread;
    return isNews;
  }

  // What it knows.

  override nameWith(unknown: string): string {
    return chatTitle(getContactsFromParticipants(withoutUser(this.participants), true)) || unknown;
  }
  /** In ms; 0 when nothing has happened. */
  get lastChatActivity(): number {
    return this.lastChatMessage?.getTime() ?? this.lastMessage?.time ?? this.lastMessage?._arrived ?? 0;
  }
  hasParticipant(login: string): boolean {
    return isAmong(this.participants, login);
  }

  removal(): ContextAction & { label: string } {
    return { optionType: CustomContextMenuOptions.remove, label: Locale.S.Delete, icon: 'delete' };
  }
  deleteChat(done?: Deferred): void {
    deleteChat(this, done);
  }
}
