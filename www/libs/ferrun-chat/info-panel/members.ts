import { follow } from '../helpers/follow.ts';
import { itemsOf, type Conversation, type Participant } from '../records/message.ts';
import type { ParticipantChange } from '../services/hub/routing.ts';
import { services } from '../services/index.ts';
import { log } from '../services/log.ts';
import { sortedByName } from './member-order.ts';
import { Pages, type SetUp } from './pages.ts';

const idsOf = (members: readonly Participant[]) => members.map(({ userId }) => userId);

/** The conversation's members, as the conversation view tells them, or fetched here. */
export class Members {
  total = 0;
  /** The user id of one who is reached by text message. */
  smsMember: string | undefined;
  /** The pages of members. Only if they are fetched here, and don't all come with the conversation. */
  pages: Pages<Participant> | undefined;

  #setUp: SetUp;
  #reload: () => void;
  #source: 'none' | 'view' | 'service' = 'none';
  #isListed = false;
  #ids: string[] = [];
  /** The sorted members. The view's list is sorted only when it is read, and so once for a burst of changes. */
  #sorted: string[] | undefined;
  /** The ids of members who have left: pages and repeated notices may still name them. */
  #left = new Set<string>();

  /** `reload` is called when the user is let in again. */
  constructor(setUp: SetUp, reload: () => void) {
    this.#setUp = setUp;
    this.#reload = reload;
  }

  get list(): readonly string[] {
    if (this.#source !== 'view') return this.#ids;
    return (this.#sorted ??= sortedByName(this.#ids, services.directory.displayNames));
  }

  /** Whether there is a list to show, or its loading has failed. */
  get isLoaded(): boolean {
    return this.#isListed || this.pages?.state === 'failed';
  }

  followView(record: Conversation): void {
    const { conversations, directory } = services;
    const { conversationId, signal } = this.#setUp;
    this.total = record._embedded?.participants?.total ?? 0;
    follow(directory.userChanged$, signal, () => (this.#sorted = undefined));
    follow(conversations.chatInfoSetupContent$, signal, () => this.#letInAgain('getParticipants()'));
    follow(conversations.participantsUpdated$, signal, (update) => {
      if (update.conversationId !== conversationId || this.#source === 'service') return;
      if ('participants' in update) this.#takeFromView(update.participants);
      else this.fetch(record);
    });
  }

  fetch(record: Conversation): void {
    const { hub, directory } = services;
    const { conversationId, signal, changed } = this.#setUp;
    const embedded = record._embedded?.participants;
    const first = itemsOf(embedded);
    this.#source = 'service';
    this.#ids = [];
    this.total = embedded?.total ?? 0;
    follow(hub.participantsChanged$, signal, (member) => {
      if (member.conversationId === conversationId && member.method === 'POST') this.#add(member);
    });
    follow(hub.participantsDeleted$, signal, (member) => {
      if (member.conversationId === conversationId) this.#remove(member.userId);
    });

    if (first.length && !embedded?._links?.next) {
      void directory.getPrincipals(idsOf(first));
      this.#append(first);
      return changed();
    }
    const where = 'chat-info.component.loadParticipants()';
    this.pages = new Pages(this.#setUp, {
      where,
      request: (query) => hub.chat.getParticipants({ conversationId, ...query }),
      prepare: (members) => directory.getPrincipals(idsOf(members)),
      take: (members) => {
        log.info(`${where}: Got participants`, conversationId);
        this.#append(members);
      },
    });
    void this.pages.more();
  }

  #takeFromView(members: readonly Participant[]): void {
    this.#source = 'view';
    this.#ids = [...new Set(idsOf(members))];
    this.#sorted = undefined;
    this.#isListed = true;
    this.total = this.#ids.length;
    this.smsMember = members.find(({ participantType }) => participantType === 'SMS')?.userId;
    this.#setUp.changed();
  }

  #append(members: readonly Participant[]): void {
    this.#ids = [...new Set([...this.#ids, ...idsOf(members).filter((id) => !this.#left.has(id))])];
    this.#isListed = true;
    this.total = Math.max(this.total, this.#ids.length);
  }

  #add({ conversationId, userId, status }: ParticipantChange): void {
    if (this.#ids.includes(userId)) return;
    log.info('chat-info.component.listenForParticipants(): User was added', conversationId, userId);
    if (status === 'ACCEPTED' && userId === services.session.userId)
      return this.#letInAgain('listenForParticipants()');
    void services.directory.getPrincipal(userId);
    this.#left.delete(userId);
    this.#ids = [userId, ...this.#ids];
    this.total++;
    this.#setUp.changed();
  }

  #remove(userId: string): void {
    const { conversationId, changed } = this.#setUp;
    const mayBeMember = this.#ids.includes(userId) || this.pages?.hasMore;
    if (this.#left.has(userId) || !mayBeMember) return;
    log.info('chat-info.component.listenForParticipants(): User was removed', conversationId, userId);
    this.#left.add(userId);
    if (this.#ids.includes(userId)) this.pages?.recede();
    this.#ids = this.#ids.filter((id) => id !== userId);
    this.total--;
    changed();
  }

  #letInAgain(where: string): void {
    log.info(`chat-info.component.${where}: User was set back to ACCEPTED, reloading`);
    this.#reload();
  }
}
