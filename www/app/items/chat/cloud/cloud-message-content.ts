import type { CloudMessage } from '../../../cloud/conversations/records.ts';
import { timeOf } from '../../../cloud/conversations/records.ts';
import { logFailure } from '../../../cloud/failures.ts';
import { getUsers, lookUpOther, nameOfUser } from '../../../cloud/users.ts';
import { Locale } from '../../../core/locale.ts';
import { listText, mentionedIn, previewText } from '../message-text.ts';

/** The last message of a cloud conversation, as lists and notices say it. Names are looked up when it is read. */
export class CloudMessageContent {
  readonly item: CloudMessage;
  private readonly isOfStream: boolean;

  constructor(item: CloudMessage, isOfStream: boolean) {
    this.item = item;
    this.isOfStream = isOfStream;
  }

  /** Asks the platform for people in the message whom nobody knows yet. Answers whether any were found. */
  async replaceMentions(): Promise<boolean> {
    const ids = [this.item.createdBy, ...mentionedIn(previewText(this.item, ''))];
    const strangers = ids.filter((id) => id && id !== 'system' && !nameOfUser(id));
    if (strangers.length === 0) return false;
    const found = await getUsers(strangers).catch(
      logFailure('replaceMentions -> Failed to get one or more users'),
    );
    const { createdBy } = this.item;
    if (found && strangers.includes(createdBy) && !nameOfUser(createdBy)) await lookUpOther(createdBy);
    return strangers.some(nameOfUser);
  }

  getMessageText(): string {
    return listText(this.item, nameOfUser, this.isOfStream);
  }
  /** The sender's name. */
  getFirstLinePrimaryContent(): string {
    return nameOfUser(this.item.createdBy) || Locale.S.UnknownUser;
  }
  getMessageId(): string {
    return this.item.messageId;
  }
  getTime(): number {
    return timeOf(this.item.createdOn);
  }
}
