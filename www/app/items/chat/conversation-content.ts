import type { Deferred } from '../../core/deferred.ts';
import { Locale } from '../../core/locale.ts';
import { dateString, timeString } from '../../core/text/times.ts';
import { CONTACTS } from '../../store/contacts/index.ts';
import type { ContactLite } from '../../store/contacts/types.ts';
import { mailContacts } from '../person/contact-actions.ts';
import { ContactRelatedContent } from '../person/contact-related-content.ts';
import type { ContextAction, ItemImage, QuickLaunchOption, SelectInfo, SwipeAction } from '../records.ts';
import { openConversation, startMeetingWith } from './actions.ts';
import { tellUnsent } from './unsent-notice.ts';
import { communicationActions, contextualActions, quickLaunchOptions } from './menus.ts';

/** What a list says of a conversation's last message. */
interface LastMessage {
  getMessageText(): string;
  getTime(): number;
}

/**
 * A conversation on the company's server or on the cloud platform: both the model's record of it and the item that
 * shows it. With one other person it answers as that person does. Many rows may draw the same one, so it knows none of
 * them.
 */
export abstract class ConversationContent extends ContactRelatedContent {
  override readonly type: string = 'CHAT';
  readonly isFerrun: boolean = false;
  abstract readonly id: number | string | null;
  abstract lastChatMessage: LastMessage | undefined;

  /** The members whom the directory knows, with the user and without. */
  override contacts: ContactLite[] = [];
  selflessContacts: ContactLite[] = [];
  override isGroupChat = false;
  unread = false;

  /** The conversation's name, in which `unknown` stands for people whom nobody knows. */
  abstract nameWith(unknown: string): string;
  /** In ms; 0 when nothing has happened. */
  abstract get lastChatActivity(): number;
  /** The action that takes the conversation off the user's list: to delete, hide or leave it. */
  abstract removal(): ContextAction & { label: string };
  /** Takes the conversation off the user's list, after a question. `done` is settled for a swiped row. */
  abstract deleteChat(done?: Deferred): unknown;

  // What it knows.

  get name(): string {
    return this.nameWith(Locale.S.UnknownContact);
  }
  getLastActivityDate(): Date | undefined {
    return this.lastChatActivity ? new Date(this.lastChatActivity) : undefined;
  }
  getLastActivityTime(): number | '' {
    return this.lastChatActivity || '';
  }
  getLastMessage(): this['lastChatMessage'] {
    return this.lastChatMessage;
  }
  getUnread(): boolean {
    return this.unread && !this.isHidden();
  }
  /** Whether an unread message has come since this activity. It must not go with a chat that the user removes. */
  hasNewsSince(activity: number): boolean {
    return !this.getIsStream() && this.getUnread() && this.lastChatActivity > activity;
  }
  isHidden(): boolean {
    return false;
  }
  override getIsStream(): boolean {
    return false;
  }
  override getConvId(): this['id'] {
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
  /** Always true: the people may have changed, and with them the picture. */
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
    const { label, icon = 'delete' } = this.removal();
    const fn = (done: Deferred) => void this.deleteChat(done);
    return [{ direction: 'left', label, defaultIcon: icon, activeIcon: icon, fn }];
  }

  override selectHandler(info?: SelectInfo): Promise<void> {
    return this.startChat(info);
  }
  override startChat(info: SelectInfo = {}, search = false): Promise<void> {
    return openConversation(this, info, search);
  }
  tellUnsent(text?: string): void {
    tellUnsent(this, text);
  }
  addParticipantsToChat(info: SelectInfo = {}): Promise<void> {
    return this.selectHandler({ ...info, flushSubPageStack: true, addParticipants: true });
  }
  override sendEmail(): void {
    // If the user is the only member, they write to themselves.
    const others = this.selflessContacts;
    mailContacts(CONTACTS.getEmailString(others.length ? others : this.contacts));
  }
  override startZEBMeet(): void {
    startMeetingWith(this.selflessContacts);
  }
}
