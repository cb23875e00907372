import type { Conversation } from '../records/message.ts';
import { services } from '../services/index.ts';
import { log } from '../services/log.ts';
import { Attachments } from './attachments.ts';
import { Members } from './members.ts';
import type { SetUp } from './pages.ts';

interface Owner {
  changed(): void;
  /** Called when the user is a member again. */
  reload(): void;
  /** Whether the conversation view tells the members. Asked late, as hosts assign their inputs in any order. */
  takesMembersFromView(): boolean;
}

/** All that one set-up of the panel loads. The next one replaces it whole, so nothing late can land. */
export class Content implements SetUp {
  #life = new AbortController();
  readonly signal = this.#life.signal;
  readonly conversationId: string;
  readonly changed: () => void;
  readonly members: Members;
  readonly attachments: Attachments;
  conversation: Conversation | undefined;
  hasFailed = false;
  #owner: Owner;

  constructor(conversationId: string, owner: Owner) {
    this.#owner = owner;
    this.conversationId = conversationId;
    this.changed = () => owner.changed();
    this.members = new Members(this, () => owner.reload());
    this.attachments = new Attachments(this);
  }

  async load(): Promise<void> {
    const where = 'chat-info.component.getConversation()';
    const { session, hub, conversations } = services;
    await session.whenSignedIn();
    if (this.signal.aborted || hub.isOffline()) return;
    try {
      const record = await conversations.getConversation(this.conversationId);
      if (this.signal.aborted) return;
      log.info(`${where}: Got conversation`, this.conversationId);
      this.conversation = record;
      if (this.#owner.takesMembersFromView()) this.members.followView(record);
      else this.members.fetch(record);
    } catch (error) {
      if (this.signal.aborted) return;
      log.error(`${where}: Error`, error);
      this.hasFailed = true;
    }
    this.changed();
  }

  end(): void {
    this.#life.abort();
  }
}
