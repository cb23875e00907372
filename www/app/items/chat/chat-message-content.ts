import { CHATMODEL } from '../../chat/index.ts';
import { ownLogin } from '../../chat/participants.ts';
import type { ServerChatMessage } from '../../chat/records.ts';
import { contactName } from '../../chat/texts.ts';
import { Locale } from '../../core/locale.ts';
import { LOG } from '../../core/log.ts';
import { format } from '../../core/namespace.ts';
import { dateString, timeString } from '../../core/text/times.ts';
import { nameText } from '../../core/text/names.ts';
import { METRICS } from '../../core/view/metrics.ts';
import { WSP } from '../../server/socket/index.ts';
import { USER } from '../../server/user/index.ts';
import { CONTACTS } from '../../store/contacts/index.ts';
import { ContactRelatedContent } from '../person/contact-related-content.ts';
import type { Person } from '../records.ts';
import { contentTypes, previewText, typedText } from './message-text.ts';

/** One message: a bubble of its conversation, or the last line of that in a list. Its contact is its sender. */
export class ChatMessageContent extends ContactRelatedContent {
  static readonly contentTypes = contentTypes;

  declare item: ServerChatMessage;
  readonly from: string;
  /** When the message was written, or when it came if it doesn't say. */
  readonly date: Date;

  constructor(record: ServerChatMessage) {
    super();
    this.initialise(record);
    this.from = record.from;
    this.isGroupChat = Boolean(record.isGroupChat);
    this.date = new Date(record.time ?? record._arrived ?? 0);
    this.findSender();
  }

  /** Looks for the sender, whom the directory may know by now. */
  findSender(): void {
    const own = this.from === ownLogin() ? (USER.contact as Person | undefined) : undefined;
    this.contact = CONTACTS.getContactByLogin(this.from) ?? own ?? null;
  }

  override getMessageText(): string {
    const text = previewText(this.item, this.person ? nameText(this.person, true) : '');
    const hasFailed = this.from === ownLogin() && this.item._deliveryStatus === 'FAILED';
    return hasFailed ? format(Locale.S.NotSent, text) : text;
  }
  getTypedText(): string {
    return typedText(this.item);
  }
  override getMessageTimestamp(): string {
    if (!this.item.time) return '';
    return METRICS.STATIC_LAYOUT
      ? timeString(this.date)
      : `${dateString(this.date)} ${timeString(this.date)}`;
  }

  override getFirstLinePrimaryContent(): string {
    return this.person ? super.getFirstLinePrimaryContent() : Locale.S.UnknownUser;
  }
  /** The sender's name, without the title that every message would repeat; else the login. */
  getSenderName(): string {
    return (this.person && contactName(this.person).trim()) || this.from || Locale.S.UnknownUser;
  }
  override getInitials(): string {
    return CONTACTS.getContactInitials(this.person, this.from);
  }
  override contactNameFallback(): string {
    return this.from;
  }
  getUserPrimaryEmail(): string | undefined {
    return this.person?.primaryEmail;
  }

  override getChatMessage(): ServerChatMessage {
    return this.item;
  }
  getIsGroupChat(): boolean {
    return Boolean(this.isGroupChat);
  }
  getDate(): Date {
    return this.date;
  }
  getTime(): number {
    return this.date.getTime();
  }
  getMessageType(): string {
    return this.item._messageType;
  }
  getMessageId(): string | undefined {
    return this.item.messageId;
  }

  /** Sends the text as a new message. The failed one stays until that is stored, as it may be the only copy. */
  override async resendChatMessage(): Promise<void> {
    const { convId, message, messageId = '' } = this.item;
    LOG.d('ChatMessageContent', `Resending message ${messageId}`);
    if (WSP.getStatus() !== WSP.WSP_Success) throw new Error('There is no link to the server');
    await CHATMODEL.sendChatMessage(convId, null, String(message));
    await CHATMODEL.deleteChatMessage(convId, messageId);
  }
}
