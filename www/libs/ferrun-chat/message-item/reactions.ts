export interface Reactor {
  userId: string;
  reactionId: string;
}

export interface Reaction {
  reactionId: string;
  reaction: string;
  createdBy: string;
}

/** The reactions that are shown, in the order of the bar's buttons and of the chips. Others are kept, but not shown. */
export const reactionEmojis = [
  { reaction: '\u{1F44D}', label: 'wz_chat.reactionOptions.thumbsUp' },
  { reaction: '\u{1F44E}', label: 'wz_chat.reactionOptions.thumbsDown' },
  { reaction: '\u{1F604}', label: 'wz_chat.reactionOptions.happy' },
  { reaction: '\u{1F60D}', label: 'wz_chat.reactionOptions.love' },
  { reaction: '\u{1F629}', label: 'wz_chat.reactionOptions.sad' },
  { reaction: '\u{1F928}', label: 'wz_chat.reactionOptions.question' },
] as const;

/** The reactions to the messages of one conversation. Each user has a reaction only once. */
export class ReactionMap {
  #messages = new Map<string, Map<string, Reactor[]>>();
  /**
   * The collections of reactions that were taken from records. They are as old as the record: taken again, they would
   * undo what has happened since.
   */
  #taken = new WeakSet<object>();
  /** The ids of reactions that were taken back: the news of one may come again, or late. */
  #removed = new Set<string>();

  has(messageId: string): boolean {
    return this.#messages.has(messageId);
  }

  of(messageId: string, reaction: string): readonly Reactor[] {
    return this.#messages.get(messageId)?.get(reaction) ?? [];
  }

  idOf(messageId: string, reaction: string, userId: string | null): string | undefined {
    return this.of(messageId, reaction).find((reactor) => reactor.userId === userId)?.reactionId;
  }

  /** Adds a reaction, also to a message that is still to come. False when the user has it already. */
  add(messageId: string, given: Reaction): boolean {
    const { reaction, createdBy, reactionId } = given;
    if (!this.#counts(given) || this.idOf(messageId, reaction, createdBy) !== undefined) return false;
    const lists = this.#messages.get(messageId) ?? new Map<string, Reactor[]>();
    lists.set(reaction, [...this.of(messageId, reaction), { userId: createdBy, reactionId }]);
    this.#messages.set(messageId, lists);
    return true;
  }

  /** Removes a reaction, of whose deletion only the id is announced. Gives the id of its message. */
  remove(reactionId: string): string | undefined {
    this.#removed.add(reactionId);
    for (const [messageId, lists] of this.#messages) {
      for (const [reaction, reactors] of lists) {
        const rest = reactors.filter((reactor) => reactor.reactionId !== reactionId);
        if (rest.length === reactors.length) continue;
        if (rest.length) lists.set(reaction, rest);
        else lists.delete(reaction);
        if (!lists.size) this.#messages.delete(messageId);
        return messageId;
      }
    }
    return undefined;
  }

  /** Forgets a message's reactions, as a newer list has none. */
  forget(messageId: string): void {
    this.#messages.delete(messageId);
  }

  /** Replaces a message's reactions by those that its record brought, once. Gives the duplicates among them. */
  take(messageId: string, collection: object, items: readonly Reaction[]): Reaction[] {
    if (this.#taken.has(collection)) return [];
    this.#taken.add(collection);
    this.#messages.delete(messageId);
    return items.filter((given) => this.#counts(given) && !this.add(messageId, given));
  }

  #counts({ reactionId, reaction, createdBy }: Reaction): boolean {
    const isWhole = [reactionId, reaction, createdBy].every((field) => typeof field === 'string');
    return isWhole && !this.#removed.has(reactionId);
  }
}
