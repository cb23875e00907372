import { constants } from '../../chat/constants.ts';
import { getContactsFromParticipants, withoutUser } from '../../chat/participants.ts';
import type { CorrId, ServerChatMessage } from '../../chat/records.ts';
import { chatTitle } from '../../chat/texts.ts';
import { Messenger } from '../../core/bus.ts';
import type { Deferred } from '../../core/deferred.ts';
import { Locale } from '../../core/locale.ts';
import { dateString, timeString } from '../../core/text/times.ts';
import { CONTACTS } from '../../store/contacts/index.ts';
import type { ContactLite } from '../../store/contacts/types.ts';
import type { ConversationSummary } from '../../store/datastore.ts';
import { mailContacts } from '../person/contact-actions.ts';
import { ContactRelatedContent } from '../person/contact-related-content.ts';
import { deleteSwipe } from '../person/person-actions.ts';
import type { ContextAction, ItemImage, QuickLaunchOption, SelectInfo, SwipeAction } from '../records.ts';
import { deleteChat, openConversation, startMeetingWith } from './actions.ts';
import { ChatMessageContent } from './chat-message-content.ts';
import { communicationActions, contextualActions, quickLaunchOptions } from './menus.ts';

/** What a conversation is made from. */
export interface ChatRecord extends Partial<ConversationSummary> {
  /** None for one that is still to be made. */
  convId: number | null;
}

/**
 * A conversation: its model's record of it, and the item that shows it. With one other person it answers as that
 * person does. Many rows may draw the same one, so it knows none of them.
 */
export class ChatContent extends ContactRelatedContent {
  override readonly type = 'CHAT';
  readonly id: number | null;
  readonly isFerrun: boolean = false;
  corrId: CorrId | undefined;

  /** Logins, the user's among them. */
  participants: readonly string[] = [];
  /** Those whom the directory knows, with the user and without. */
  override contacts: ContactLite[] = [];
  selflessContacts: ContactLite[] = [];
  override isGroupChat: boolean;

  /** The last text, and the last record of any kind. */
  lastChatMessage: ChatMessageContent | undefined;
  lastMessage: ServerChatMessage | undefined;
  numMessages: number;
  numUnread: number;
  unread: boolean;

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

  // What its model tells it.

  updateParticipants(logins: readonly string[]): void {
    const before = this.contacts.length;
    this.resolve(logins);
    if (this.contacts.length !== before) this.tellParticipants();
  }

  /** The directory knows more than it did. */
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
    Messenger.sendBroadcastMessage({ name, type, convId: this.id });
  }

  override updateMessage(message: ServerChatMessage): void {
    this.lastChatMessage = new ChatMessageContent(message);
  }

  /** Answers whether that is news. */
  updateUnread(unread: boolean): boolean {
    const isNews = unread !== this.unread;
    this.unread = unread;
    return isNews;
  }

  // What it knows.

  get name(): string {
    return (
      chatTitle(getContactsFromParticipants(withoutUser(this.participants), true)) || Locale.S.UnknownContact
    );
  }
  /** In ms; 0 when nothing has happened. */
  get lastChatActivity(): number {
    return this.lastChatMessage?.getTime() ?? this.lastMessage?.time ?? this.lastMessage?._arrived ?? 0;
  }
  getLastActivityDate(): Date | undefined {
    return this.lastChatActivity ? new Date(this.lastChatActivity) : undefined;
  }
  getLastActivityTime(): number | '' {
    return this.lastChatActivity || '';
  }
  getLastMessage(): ChatMessageContent | undefined {
    return this.lastChatMessage;
  }
  hasParticipant(login: string): boolean {
    return this.participants.includes(login);
  }
  getUnread(): boolean {
    return this.unread;
  }
  isHidden(): boolean {
    return false;
  }
  getIsFerrun(): boolean {
    return this.isFerrun;
  }
  override getIsStream(): boolean {
    return false;
  }
  override getConvId(): number | null {
    return this.id;
  }

  // How it looks.

  getElementType(): string {
    return 'Chat';
  }
  override getFirstLinePrimaryContent(): string {
    return this.name;
  }
  override getSecondLinePrimaryContent(): string {
    return this.lastChatMessage?.getMessageText() ?? '';
  }
  override getContainerClasses(): string | null {
    return this.unread ? 'unread' : null;
  }
  override getSecondLineClasses(): string {
    return 'chat-icon-element';
  }
  override showActivityDate(): string {
    const date = this.getLastActivityDate();
    return date ? `${dateString(date)} ${timeString(date)}` : '';
  }
  override getImageUrl(...asked: Parameters<ContactRelatedContent['getImageUrl']>): Promise<ItemImage> {
    return this.isGroupChat ? Promise.resolve('group') : super.getImageUrl(...asked);
  }
  override requiresStatusBlock(): boolean {
    return !this.isGroupChat;
  }
  /** Its people may have changed, and with them its picture. */
  override updateContent(): boolean {
    return true;
  }

  // What can be done with it.

  override getQuicklaunchMenuOptions(
    info: SelectInfo = {},
    search?: boolean,
  ): (QuickLaunchOption | null)[] | null {
    return quickLaunchOptions(this, info, search);
  }
  override getCommunicationActionFunctions(info: SelectInfo = {}, search?: boolean): ContextAction[] {
    return communicationActions(this, info, search);
  }
  override getContextualActionFunctions(info: SelectInfo = {}): ContextAction[] {
    return contextualActions(this, info);
  }
  override getSwipeActions(): SwipeAction[] {
    return [deleteSwipe((done) => this.deleteChat(done))];
  }

  override selectHandler(info?: SelectInfo): Promise<void> {
    return this.startChat(info);
  }
  override startChat(info: SelectInfo = {}, search = false): Promise<void> {
    return openConversation(this, info, search);
  }
  addParticipantsToChat(info: SelectInfo = {}): Promise<void> {
    return this.selectHandler({ ...info, flushSubPageStack: true, addParticipants: true });
  }
  override sendEmail(): void {
    mailContacts(CONTACTS.getEmailString(this.selflessContacts));
  }
  override startZEBMeet(): void {
    startMeetingWith(this.selflessContacts);
  }
  /** Asks first. A swipe hears of the answer. */
  deleteChat(done?: Deferred): void {
    deleteChat(this, done);
  }
}
