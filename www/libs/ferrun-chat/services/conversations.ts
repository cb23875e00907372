import { ReplaySubject, Subject } from 'rxjs';
import { shortText } from '../../../app/core/text/long-text.ts';
import type { Conversation, Participant } from '../records/message.ts';
import type { Hub } from './hub/index.ts';
import { log, type ChatErrorReport } from './log.ts';
import { withRetries } from './retry.ts';
import type { Session } from './session.ts';

type ParticipantsUpdate = { conversationId: string } & (
  { participants: Participant[] } | { largeLoad: true }
);

/** The chat service's operations on a conversation, as the user; and what the library's elements tell each other. */
export class Conversations {
  pageSize = 40;
  readonly participantsUpdated$ = new ReplaySubject<ParticipantsUpdate>(1);
  /** Tells the info panel to load anew, as the user is a member again. */
  readonly chatInfoSetupContent$ = new Subject<void>();
  /** The id of a conversation whose view asks for what it may have missed. */
  readonly askedAgain$ = new Subject<string>();
  readonly mentionClicked$ = new Subject<string>();
  /** Failures that the conversation view shows in its banner. */
  readonly errorDialog$ = new Subject<ChatErrorReport>();
  /** Tells that a new conversation has been made, and has its lasting id. */
  readonly made$ = new Subject<{ newId: string; conversationId: string }>();
  /** The host's function that makes a conversation. It may be called again while it is at work. */
  make?: ((newId: string) => Promise<string>) | undefined;

  #hub: Hub;
  #session: Session;
  /** The last-read dates that are to be sent next, by conversation, while a request is out. */
  #nextLastRead = new Map<string, string | undefined>();

  constructor(hub: Hub, session: Session) {
    this.#hub = hub;
    this.#session = session;
  }

  #me(conversationId: string) {
    return { conversationId, participantId: this.#session.userId! };
  }

  /** Makes a new conversation. Rejects when it is refused. */
  async ensure(newId: string): Promise<void> {
    if (!this.make) throw new Error('The host makes no conversations');
    this.made$.next({ newId, conversationId: await this.make(newId) });
  }

  async getConversation(conversationId: string): Promise<Conversation> {
    const record = await this.#hub.chat.getConversation({ conversationId });
    if (record?.name) record.name = shortText(record.name);
    return record;
  }

  async acceptInvite(conversationId: string): Promise<Participant> {
    return this.#hub.chat.updateParticipant({ ...this.#me(conversationId), body: { status: 'ACCEPTED' } });
  }

  async joinConversation(conversationId: string): Promise<void> {
    const where = 'chat-conversation.service.joinConversation()';
    const { chat } = this.#hub;
    const member = await chat.getParticipant(this.#me(conversationId)).catch(() => undefined);
    if (member) return log.info(`${where}=>already a member`, conversationId);
    try {
      await chat.createParticipant({
        conversationId,
        body: { userId: this.#session.userId!, status: 'ACCEPTED' },
      });
      await this.acceptInvite(conversationId);
      log.info(`${where}=>done`, conversationId);
    } catch (error) {
      log.error(`${where}=>error`, error);
      throw error;
    }
  }

  /**
   * Tells the service the last-read date. Each conversation has one request at a time, followed by one with the newest
   * date, so that they can't arrive out of order. Retries end after seconds: later, the user may have read on or marked
   * it as unread on another device.
   */
  async updateLastRead(conversationId: string, date: string): Promise<void> {
    const where = 'chat-conversation.service.updateLastRead()';
    const waiting = this.#nextLastRead;
    if (waiting.has(conversationId)) return void waiting.set(conversationId, date);
    for (let next: string | undefined = date; next; next = waiting.get(conversationId)) {
      waiting.set(conversationId, undefined);
      await this.#session.whenSignedIn();
      const change = { ...this.#me(conversationId), body: { lastReadMessageDate: next } };
      const request = () => this.#hub.chat.updateParticipant(change);
      await withRetries(`[${where}]`, request, { retryOnCut: true }).catch(
        log.failure(`${where}: Error`, conversationId),
      );
    }
    waiting.delete(conversationId);
  }

  async editMessage(change: { conversationId: string; messageId: string; body: { body: string } }) {
    return this.#hub.chat.updateMessage(change);
  }

  async deleteMessage({ conversationId, messageId }: { conversationId: string; messageId: string }) {
    return this.#hub.chat.deleteMessage({ conversationId, messageId });
  }

  async deleteAttachment({ conversationId, attachmentId }: { conversationId: string; attachmentId: string }) {
    return this.#hub.chat.deleteAttachment({ conversationId, attachmentId });
  }
}
