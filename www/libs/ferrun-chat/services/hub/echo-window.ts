import { timeOf, type Message } from '../../records/message.ts';

/** How far the service's lists may lag behind its changes, in milliseconds. */
export const elasticDelay = 15_000;

/** Recent changes of messages, by which stale pages of the service are corrected. */
export class EchoWindow {
  #changed = new Map<string, Message>();
  #deleted = new Set<string>();
  #timers = new Map<string, ReturnType<typeof setTimeout>>();

  get recentMessages(): Message[] {
    return [...this.#changed.values()];
  }

  get recentDeletedMessages(): ReadonlySet<string> {
    return this.#deleted;
  }

  change(message: Message): void {
    const kept = this.#changed.get(message.messageId);
    if (this.#deleted.has(message.messageId) || timeOf(kept?.modifiedOn) > timeOf(message.modifiedOn)) return;
    this.#changed.set(message.messageId, { ...kept, ...message });
    this.#keep(message.messageId);
  }

  delete(messageId: string): void {
    this.#changed.delete(messageId);
    this.#deleted.add(messageId);
    this.#keep(messageId);
  }

  /** The newest page as it will be once the service's list has caught up. */
  complete(conversationId: string, page: readonly Message[]): Message[] {
    const listed = new Set(page.map(({ messageId }) => messageId));
    const isMissing = (recent: Message) =>
      recent.conversationId === conversationId &&
      !listed.has(recent.messageId) &&
      timeOf(recent.createdOn) >= timeOf(page[0]?.createdOn);
    const missing = this.recentMessages.filter(isMissing).map((recent) => ({ ...recent }));
    return this.correct([...missing.reverse(), ...page]);
  }

  /** Applies the latest changes to a page: removes what was deleted, and takes what was edited. */
  correct(page: readonly Message[]): Message[] {
    return page
      .filter(({ messageId }) => !this.#deleted.has(messageId))
      .map((listed) => {
        const recent = this.#changed.get(listed.messageId);
        return timeOf(recent?.modifiedOn) > timeOf(listed.modifiedOn) ? { ...listed, ...recent } : listed;
      });
  }

  #keep(messageId: string): void {
    const forget = () =>
      [this.#changed, this.#deleted, this.#timers].forEach((kept) => kept.delete(messageId));
    clearTimeout(this.#timers.get(messageId));
    this.#timers.set(messageId, setTimeout(forget, elasticDelay));
  }
}
