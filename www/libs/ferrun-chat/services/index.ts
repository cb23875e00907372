import { ChatCache } from './cache/index.ts';
import { Conversations } from './conversations.ts';
import { Directory } from './directory.ts';
import { Hub } from './hub/index.ts';
import { ListSync } from './list-sync.ts';
import { Outbox } from './outbox.ts';
import { Session } from './session.ts';
import { Uploads } from './uploads.ts';

/** What all of the library's elements share. Each is made when it is first used, and lives as long as the page. */
export class Services {
  readonly cache = new ChatCache();
  #hub?: Hub;
  #session?: Session;
  #directory?: Directory;
  #conversations?: Conversations;
  #listSync?: ListSync;
  #outbox?: Outbox;
  #uploads?: Uploads;
  #changes = new Set<Promise<void>>();

  get hub(): Hub {
    return (this.#hub ??= new Hub(this.cache));
  }

  get session(): Session {
    return (this.#session ??= new Session(this.hub, this.cache));
  }

  get directory(): Directory {
    return (this.#directory ??= new Directory(this.hub, this.session, this.cache));
  }

  get conversations(): Conversations {
    return (this.#conversations ??= new Conversations(this.hub, this.session));
  }

  get listSync(): ListSync {
    return (this.#listSync ??= new ListSync(this));
  }

  get outbox(): Outbox {
    return (this.#outbox ??= new Outbox(this));
  }

  get uploads(): Uploads {
    return (this.#uploads ??= new Uploads(this));
  }

  /** Counts a change among what isn't sent yet until it has ended. For changes of what the service has already. */
  async whileUnsent(change: Promise<void>): Promise<void> {
    this.#changes.add(change);
    await change.finally(() => this.#changes.delete(change));
  }

  /** What the user would lose by a logout: messages, files and changes that the chat service doesn't have yet. */
  async unsent(): Promise<{ count: number; isMoving: boolean }> {
    const { hub, outbox, uploads } = this;
    const messages = await outbox.all();
    const others = uploads.countWithout(messages) + this.#changes.size;
    const isUnderWay = others > 0 || messages.some((message) => message.wzCompChat_state !== 'failed');
    return { count: messages.length + others, isMoving: isUnderWay && !hub.isOffline() };
  }
}

export const services = new Services();
