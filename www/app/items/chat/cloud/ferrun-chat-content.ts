import type { Participant } from '../../../../libs/ferrun-sdk.bundle/chat/records.ts';
import { chatTitle } from '../../../chat/texts.ts';
import { constants } from '../../../cloud/constants.ts';
import { getOwnEntry } from '../../../cloud/conversations/members.ts';
import { timeOf, type CloudMessage, type ConversationRecord } from '../../../cloud/conversations/records.ts';
import { hideConversations, unHideConversation } from '../../../cloud/conversations/visibility.ts';
import { outlasting } from '../../../cloud/failures.ts';
import { broadcast, ownId, updateBadge } from '../../../cloud/state.ts';
import { getUserById, nameOfUser } from '../../../cloud/users.ts';
import { send } from '../../../core/bus.ts';
import type { Deferred } from '../../../core/deferred.ts';
import { CONTACTS } from '../../../store/contacts/index.ts';
import type { ContextAction } from '../../records.ts';
import { mayGo } from '../actions.ts';
import { CloudContent } from './cloud-content.ts';
import { confirmHide, hideAction } from './questions.ts';

/** A conversation of fixed members on the cloud platform. */
export class FerrunChatContent extends CloudContent {
  hidden: boolean;
  /** Whether somebody else has begun the conversation, and said nothing yet. */
  private isUnasked: boolean;
  private visibilityHeardAt = -Infinity;

  constructor(record: ConversationRecord) {
    super(record);
    this.hidden = record.conversationVisibility === 'HIDDEN';
    this.isUnasked = record.createdBy !== ownId();
    this.begin();
  }

  override nameWith(unknown: string): string {
    const others = this.userIds.filter((id) => id !== ownId());
    if (this.userIds.length === 0) return this.record.name || unknown;
    const named = (id: string) => {
      const person = CONTACTS.getContactByFerrunGuid(id) ?? getUserById(id);
      return person?.firstName || person?.lastName ? person : nameOfUser(id) || unknown;
    };
    return chatTitle(others.map(named)).trim() || unknown;
  }

  override isHidden(): boolean {
    return this.hidden || (this.isUnasked && !this.lastChatMessage);
  }

  /** Hides or shows the conversation in the lists. Answers whether this has changed anything. */
  updateHidden(hidden: boolean, silent = false): boolean {
    const wasHidden = this.isHidden();
    this.visibilityHeardAt = performance.now();
    this.hidden = hidden;
    this.isUnasked = false;
    if (hidden === wasHidden) return false;
    if (silent) return true;
    updateBadge();
    if (hidden) broadcast({ type: constants.CHAT_CLOSED, convId: this.id, byUser: true });
    else broadcast({ type: constants.CHAT_CREATED, conversation: this });
    return true;
  }

  /** Shows the chat again, at once here and then on the user's other devices. */
  unHide(): void {
    this.updateHidden(false);
    void unHideConversation(this.id);
  }

  /** Shows a hidden chat again if somebody has written since: perhaps no client of the user's was there to do so. */
  async showIfWritten({ _embedded }: ConversationRecord, askedAt: number): Promise<void> {
    const { id, lastChatMessage: last } = this;
    if (!this.hidden || !this.unread || !last || askedAt < this.visibilityHeardAt) return;
    const listed = _embedded.participants._embedded.items.find(({ userId }) => userId === ownId());
    // Of a large conversation, the record names only the first members.
    const own = listed?.modifiedOn ? listed : await outlasting(() => getOwnEntry(id));
    const hiddenOn = timeOf(own.modifiedOn);
    if (this.hidden && hiddenOn && hiddenOn < last.getTime()) this.unHide();
  }

  protected takeOwnFields({ conversationVisibility }: ConversationRecord, askedAt: number): void {
    const hidden = conversationVisibility === 'HIDDEN';
    // A list of what was missed has no visibility.
    if (!conversationVisibility || askedAt <= this.visibilityHeardAt || hidden === this.hidden) return;
    this.updateHidden(hidden);
    this.visibilityHeardAt = askedAt;
  }

  override messageChangeHandler(message: CloudMessage): boolean {
    const isNew = super.messageChangeHandler(message);
    if (isNew && this.hidden) this.unHide();
    return isNew;
  }

  override participantChangedHandler(participant: Participant): void {
    super.participantChangedHandler(participant);
    if (participant.userId !== ownId()) return;
    send('chatNotifRead', { convId: this.id });
    const hidden = participant.conversationVisibility === 'HIDDEN';
    if (hidden !== this.hidden) this.updateHidden(hidden);
  }

  protected readFurtherMembers(): void {
    void this.requestAndUpdateParticipants();
  }

  protected tellParticipants(): void {
    broadcast({ type: constants.CHAT_PARTICIPANT_UPDATED, convId: this.id });
  }

  removal(): ContextAction & { label: string } {
    return hideAction();
  }

  async deleteChat(done?: Deferred): Promise<void> {
    const isHidden = (await mayGo(this, confirmHide())) && (await hideConversations([this.id]));
    if (isHidden) done?.resolve();
    else done?.reject(new Error('The conversation was not hidden'));
  }
}
